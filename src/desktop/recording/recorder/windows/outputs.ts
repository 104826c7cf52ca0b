import koffi from 'koffi'
import type { RecordingDevice } from '#shared/recording/records'
import { Scope } from '#shared/scope'
import { type Address, guid, maker, method, question } from './com'
import { HEARD } from './heard-side'
import { create, take, takeText } from './ole32'

const MMDeviceEnumerator = guid('BCDE0395-E52F-467C-8E3D-C4579291692E')
const IMMDeviceEnumerator = {
  id: guid('A95664D2-9614-4F35-A746-DE8DB63617E6'),
  EnumAudioEndpoints: maker(3, 'int', 'uint32_t'),
  GetDefaultAudioEndpoint: maker(4, 'int', 'int'),
  GetDevice: maker(5, 'str16'),
}
const IMMDeviceCollection = { GetCount: question<number>(3, 'uint32_t'), Item: maker(4, 'uint32_t') }
const IMMDevice = { OpenPropertyStore: maker(4, 'uint32_t'), GetId: question<Address>(5, 'void *') }
const IPropertyStore = { GetValue: method(5, 'void *', 'void *') }

const ACTIVE = 1
const FOR_PROGRAMS = 0
const TO_READ = 0
const NAME = Buffer.concat([guid('A45C254E-DF1C-4EFD-8020-67D146A850E0'), Buffer.from([14, 0, 0, 0])])

const allDevices = (scope: Scope) => create(scope, MMDeviceEnumerator, IMMDeviceEnumerator.id)

export const openDevice = (scope: Scope, uid: string): Address =>
  IMMDeviceEnumerator.GetDevice(scope, allDevices(scope), uid)

export function listDevices(): RecordingDevice[] {
  const scope = new Scope()
  try {
    const all = allDevices(scope)
    const active = IMMDeviceEnumerator.EnumAudioEndpoints(scope, all, HEARD.flow, ACTIVE)
    const count = IMMDeviceCollection.GetCount(active)
    if (count === 0) return []
    const chosen = uidOf(IMMDeviceEnumerator.GetDefaultAudioEndpoint(scope, all, HEARD.flow, FOR_PROGRAMS))
    return Array.from({ length: count }, (_, at) => {
      const device = IMMDeviceCollection.Item(scope, active, at)
      const uid = uidOf(device)
      return { uid, name: nameOf(scope, device) || uid, isDefault: uid === chosen }
    })
  } finally {
    scope.dispose()
  }
}

const uidOf = (device: Address) => take(IMMDevice.GetId(device), (text) => koffi.decode.string16(text))

function nameOf(scope: Scope, device: Address): string {
  const properties = IMMDevice.OpenPropertyStore(scope, device, TO_READ)
  return takeText((value) => IPropertyStore.GetValue(properties, NAME, value))
}
