import { thrownText } from '#shared/text/failure-text'
import type { SampleFormat } from '../capture/header'
import { CaptureWriter } from './capture-writer'
import type { SoundEnd, Source, SystemSound } from './system-sound'

/** How often the operator sees the level. */
const METER_EACH_SECONDS = 0.1
/** So many of the last levels are shown. */
const TAIL = 120

/** What the player hears while it records, in this order; a failure may come at any time. */
export type RecorderEvent =
  | { event: 'started'; rate: number; channels: number; device: string }
  | { event: 'meter'; seconds: number; peak: number; tail: number[] }
  | { event: 'capture-stopped' }
  | {
      event: 'finished'
      reason: 'stopped' | 'size-limit'
      interrupted: boolean
      peak: number
      waveform: number[]
    }
  | { event: 'failure'; message: string }

/** What is recorded: an output, where the empty name means the default one, or all but a program's own sound. */
export type Wanted = { output: string } | { allBut: number }

interface Surroundings {
  sound: SystemSound
  say: (event: RecorderEvent) => void
  /** Resolves when the recording shall end. */
  stop: Promise<unknown>
}

/** Records into a new file, and answers the program's exit code. */
export async function record(
  path: string,
  wanted: Wanted,
  { sound, say, stop }: Surroundings,
): Promise<number> {
  try {
    const source = await find(wanted, sound)
    if (!source) throw new Error('找不到所选的录音通道，请重新选择')
    const { writer, end, full } = await capture(path, source, { say, stop })
    say({ event: 'capture-stopped' })
    if (!writer) return end === 'stopped' ? 0 : 1
    const summary = await writer.finish()
    const reason = full ? 'size-limit' : 'stopped'
    say({ event: 'finished', reason, interrupted: end !== 'stopped', ...summary })
    return 0
  } catch (error) {
    say({ event: 'failure', message: thrownText(error) })
    return 1
  }
}

async function find(wanted: Wanted, sound: SystemSound): Promise<Source | undefined> {
  if ('allBut' in wanted) return sound.allBut?.(wanted.allBut)
  const outputs = await sound.listOutputs()
  return outputs.find(({ uid, isDefault }) => (wanted.output === '' ? isDefault : uid === wanted.output))
}

interface Captured {
  /** Missing when no sound ever came. */
  writer: CaptureWriter | null
  end: SoundEnd
  full: boolean
}

async function capture(
  path: string,
  source: Source,
  { say, stop }: Omit<Surroundings, 'sound'>,
): Promise<Captured> {
  const ending = new AbortController()
  const finish = () => ending.abort()
  let format: SampleFormat = { rate: 0, channels: 0 }
  let writer: CaptureWriter | null = null
  let full = false
  const tail: number[] = []
  let meter = { told: 0, peak: 0 }

  const heard = source.hear(
    {
      onFormat: (told) => {
        format = told
      },
      onFrames: (samples) => {
        if (full) return
        if (!writer) {
          writer = new CaptureWriter(path, { ...format, onRefusal: finish })
          say({ event: 'started', ...format, device: source.name })
        }
        const added = writer.add(samples)
        if (added.full) {
          full = true
          finish()
        }
        meter.peak = Math.max(meter.peak, added.peak)
        const { seconds } = writer
        if (seconds - meter.told < METER_EACH_SECONDS) return
        tail.push(meter.peak)
        if (tail.length > TAIL) tail.shift()
        say({ event: 'meter', seconds, peak: meter.peak, tail })
        meter = { told: seconds, peak: 0 }
      },
    },
    ending.signal,
  )
  void stop.then(finish)
  const end = await heard
  return { writer, end, full }
}
