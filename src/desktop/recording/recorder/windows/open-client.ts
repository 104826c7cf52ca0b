import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import koffi from 'koffi'
import type { Scope } from '#shared/scope'
import { askToBeOnTime } from '../../../system/on-time'
import { describeFormat, type SampleFormat } from '../../capture/header'
import { activate, keepForEver } from './activation'
import { IAudioClient } from './audio-client'
import { type Address, maker } from './com'
import { HEARD, LOOPBACK } from './heard-side'
import { ANYWHERE, take } from './ole32'
import { openDevice } from './outputs'
import { bytesAt, withoutProgram } from './without-program'

const IMMDevice = { Activate: maker(3, 'void *', 'uint32_t', 'void *') }

const kernel32 = koffi.load('kernel32.dll')
const CreateEventW = kernel32.func(
  'void * __stdcall CreateEventW(void *security, int manual, int set, void *name)',
)
const CloseHandle = kernel32.func('int __stdcall CloseHandle(void *handle)')
const WaitForSingleObject = kernel32.func('uint32_t __stdcall WaitForSingleObject(void *handle, uint32_t ms)')
const waitFor = promisify(WaitForSingleObject.async)

const SHARED = 0
/** A second, in units of 100 ns. */
const BUFFER = 10_000_000
const ASK_EACH_MS = 20
const WITH_EVENT = 0x0004_0000
/** Windows converts what it plays into the format that is asked for, and takes care over it. */
const CONVERTED = 0x8800_0000

export interface OpenClient {
  client: Address
  format: SampleFormat
  /** Resolves when more may have come. */
  more: () => Promise<unknown>
}

/** All that an output plays, at its own rate. */
export function openOutput(scope: Scope, uid: string): OpenClient {
  const client = IMMDevice.Activate(scope, openDevice(scope, uid), IAudioClient.id, ANYWHERE, null)
  const mix = take(IAudioClient.GetMixFormat(client), (memory) =>
    Buffer.from(koffi.decode(memory, 'uint8_t', 16)),
  )
  const format = { rate: mix.readUInt32LE(4), channels: Math.min(2, mix.readUInt16LE(2)) }
  initialize(client, HEARD.flags + CONVERTED, format)
  return { client, format, more: () => sleep(ASK_EACH_MS) }
}

/** All that any output plays, but for the sound of a program and of whatever it has started. */
export async function openAllBut(scope: Scope, program: number): Promise<OpenClient> {
  const event = CreateEventW(null, 0, 0, null)
  scope.add(() => CloseHandle(event))
  const wanted = withoutProgram(program)
  const settings = keepForEver(bytesAt(keepForEver(wanted), wanted.length))
  const client = await activate(scope, 'VAD\\Process_Loopback', IAudioClient.id, settings)
  const format = { rate: 48_000, channels: 2 }
  initialize(client, LOOPBACK + WITH_EVENT, format)
  IAudioClient.SetEventHandle(client, event)
  // Whatever buffer is asked for, Windows keeps 10 to 30 ms of this sound: it is taken as soon as it has come.
  await askToBeOnTime()
  return { client, format, more: () => waitFor(event, ASK_EACH_MS) }
}

function initialize(client: Address, flags: number, format: SampleFormat): void {
  // Two more bytes say that the description ends here.
  const described = Buffer.concat([describeFormat(format), Buffer.alloc(2)])
  IAudioClient.Initialize(client, SHARED, flags, BUFFER, 0, described, null)
}
