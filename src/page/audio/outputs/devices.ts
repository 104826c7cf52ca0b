import { type Observable, observable } from '#shared/observable'
import type { Stop } from '#shared/scope'
import { diagnosticDeviceId, recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import type { AudioHost, OutputRecord, PageEnv } from '../../env'
import { errorName } from '../effects/output-protection'

/** An entry of the list from which the operator picks an output. */
export interface OutputDeviceOption {
  /** "default" stands for the system's current output. */
  readonly deviceId: string
  readonly label: string
}

const DEFAULT_PREFIX = /^(?:default|默认)\s*[-–—:]\s*/i
const baseName = (label: string) => label.trim().replace(DEFAULT_PREFIX, '').trim()
/** On Linux the system's output is called just that, without the device behind it. */
const namesNoDevice = (name: string) => /^default$/i.test(name)

function labelOf(record: Pick<OutputRecord, 'deviceId' | 'label'>, mac: boolean): string {
  const label = baseName(record.label)
  if (record.deviceId !== 'default') return label
  const name = namesNoDevice(label) ? '' : label
  return (name || (mac ? 'Mac 扬声器' : '系统默认输出')) + (name || mac ? '（系统默认）' : '')
}

/** The system's records as a list for the operator: each physical device once, and never empty. */
export function normalizeOutputDevices(
  records: readonly OutputRecord[],
  platform: string,
): OutputDeviceOption[] {
  const mac = platform === 'darwin'
  const seen = new Set<string>()
  const list: OutputDeviceOption[] = []
  for (const record of records) {
    if (record.kind !== 'audiooutput' || record.deviceId === 'communications') continue
    const name = baseName(record.label)
    if (!name && record.deviceId !== 'default') continue
    const key = (record.groupId || name || record.deviceId).toLowerCase()
    if (seen.has(key)) continue
    seen.add(key)
    list.push({ deviceId: record.deviceId, label: labelOf(record, mac) })
  }
  if (list.length > 0) return list
  return [{ deviceId: 'default', label: labelOf({ deviceId: 'default', label: '' }, mac) }]
}

/**
 * The list with a chosen device in it that is connected but left out, because the alias of the system's
 * output stands for the same hardware.
 */
export function listWithDevice(
  list: readonly OutputDeviceOption[],
  records: readonly OutputRecord[],
  deviceId: string,
): readonly OutputDeviceOption[] {
  if (list.some((entry) => entry.deviceId === deviceId)) return list
  const record = records.find((one) => one.kind === 'audiooutput' && one.deviceId === deviceId)
  const label = record && baseName(record.label)
  return label ? [...list, { deviceId, label }] : list
}

/** Whether the system still has that output. Records without identifiers prove nothing. */
function isMissing(records: readonly OutputRecord[], deviceId: string): boolean {
  const outputs = records.filter((record) => record.kind === 'audiooutput')
  return (
    outputs.some((record) => record.deviceId !== '') &&
    !outputs.some((record) => record.deviceId === deviceId)
  )
}

/** Whether a new listing tells nothing new: then the old one stays, and nobody is told. */
function same<T>(a: readonly T[], b: readonly T[], fields: readonly (keyof T)[]): boolean {
  return (
    a.length === b.length &&
    a.every((entry, index) => fields.every((field) => entry[field] === b[index]![field]))
  )
}

export interface OutputDevices {
  /** Empty until the first answer, and for good where the browser names no outputs. */
  readonly list: Observable<readonly OutputDeviceOption[]>
  /** The system's own records, in its order. */
  readonly records: Observable<readonly OutputRecord[]>
  /** The programme's device; another one is looked for at once. */
  setCurrent(deviceId: string): void
  /** Lists them now. */
  refresh(): Promise<void>
  /** Finds a loss that nobody reports within this time, for whoever plays something. */
  lookEvery(ms: number): Stop
  dispose(): void
}

/** Keeps the list of outputs, and notices when the programme's own is gone. */
export function createOutputDevices(options: {
  audio: AudioHost
  env: Pick<PageEnv, 'timer'>
  platform: string
  current: string
  /** The programme's device has disappeared: this one should take over. Nothing more is told until it has. */
  onFallback(deviceId: string, previous: string): Promise<void>
  /** Every output has disappeared at once; told again at each listing until there are some. */
  onAllLost?(): void
}): OutputDevices {
  const { audio, env, platform } = options
  const list = observable<readonly OutputDeviceOption[]>([])
  const records = observable<readonly OutputRecord[]>([])
  let current = options.current
  const looks = new Set<{ readonly ms: number }>()
  let hadOutputs = false
  let fallingBack = false
  let request = 0
  let disposed = false
  let stopRelisting: Stop | null = null

  const publish = (next: readonly OutputRecord[]) => {
    const entries = normalizeOutputDevices(next, platform)
    if (!same(next, records.get(), ['kind', 'deviceId', 'groupId', 'label'])) records.set(next)
    if (!same(entries, list.get(), ['deviceId', 'label'])) list.set(entries)
    return entries
  }

  async function refresh(): Promise<void> {
    if (!audio.outputs) return
    request += 1
    const asked = request
    const stale = () => disposed || asked !== request
    try {
      const listed = await audio.outputs()
      if (stale()) return
      const before = records.get()
      const entries = publish(listed)
      const device = diagnosticDeviceId(current)
      // Listed twice a second during a show, the same outputs would push everything else out of the report.
      if (records.get() !== before)
        recordPlaybackDiagnostic('audio.devices', { count: entries.length, device })
      const hasOutputs = listed.some((record) => record.kind === 'audiooutput')
      if (hadOutputs && !hasOutputs) options.onAllLost?.()
      hadOutputs ||= hasOutputs
      if (fallingBack || !isMissing(listed, current)) return
      const fallback = entries.find((entry) => entry.deviceId === 'default') ?? entries[0]!
      if (fallback.deviceId === current) return
      recordPlaybackDiagnostic('audio.device-fallback', { device, source: 'devicechange' })
      fallingBack = true
      void options.onFallback(fallback.deviceId, current).finally(() => {
        fallingBack = false
      })
    } catch (error) {
      if (stale()) return
      publish([])
      recordPlaybackDiagnostic('audio.devices-failed', { errorName: errorName(error) }, true)
    }
  }

  // On Linux an output can vanish without a word; the next listing brings all that was not reported.
  const relist = () => {
    stopRelisting?.()
    stopRelisting = null
    if (looks.size === 0 || platform !== 'linux' || !audio.outputs) return
    stopRelisting = env.timer(Math.min(...[...looks].map(({ ms }) => ms)), () => {
      relist()
      void refresh()
    })
  }

  const stopListening = audio.onOutputsChanged(() => void refresh())
  void refresh()

  return {
    list,
    records,
    setCurrent(deviceId) {
      if (deviceId === current) return
      current = deviceId
      void refresh()
    },
    refresh,
    lookEvery(ms) {
      const look = { ms }
      looks.add(look)
      relist()
      return () => {
        if (looks.delete(look)) relist()
      }
    },
    dispose() {
      disposed = true
      stopListening()
      stopRelisting?.()
    },
  }
}
