import { thrownText } from '#shared/text/failure-text'
import type { Ask } from '../../system/system-programs'
import { CaptureWriter } from './capture-writer'
import { hearOutput, type SoundEnd } from './output-sound'
import { listOutputs, type Output } from './outputs'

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

interface Surroundings {
  ask: Ask
  say: (event: RecorderEvent) => void
  /** Resolves when the recording shall end. */
  stop: Promise<unknown>
}

/** Records an output into a new file; the empty name means the default output. Answers the program's exit code. */
export async function record(path: string, uid: string, { ask, say, stop }: Surroundings): Promise<number> {
  try {
    const outputs = await listOutputs(ask)
    const output = outputs.find((each) => (uid === '' ? each.isDefault : each.uid === uid))
    if (!output) throw new Error('找不到所选的录音通道，请重新选择')
    const { writer, end, full } = await capture(path, output, { say, stop })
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

interface Captured {
  /** Missing when no sound ever came. */
  writer: CaptureWriter | null
  end: SoundEnd
  full: boolean
}

function capture(path: string, output: Output, { say, stop }: Omit<Surroundings, 'ask'>): Promise<Captured> {
  const { channels, name } = output
  return new Promise((resolve) => {
    let rate = 0
    let writer: CaptureWriter | null = null
    let full = false
    const tail: number[] = []
    let meter = { told: 0, peak: 0 }

    const sound = hearOutput(output, {
      onRate: (told) => {
        rate = told
      },
      onFrames: (samples) => {
        if (full) return
        if (!writer) {
          writer = new CaptureWriter(path, { rate, channels, onRefusal: () => sound.stop() })
          say({ event: 'started', rate, channels, device: name })
        }
        const added = writer.add(samples)
        if (added.full) {
          full = true
          sound.stop()
        }
        meter.peak = Math.max(meter.peak, added.peak)
        const { seconds } = writer
        if (seconds - meter.told < METER_EACH_SECONDS) return
        tail.push(meter.peak)
        if (tail.length > TAIL) tail.shift()
        say({ event: 'meter', seconds, peak: meter.peak, tail })
        meter = { told: seconds, peak: 0 }
      },
      onEnd: (end) => resolve({ writer, end, full }),
    })
    void stop.then(() => sound.stop())
  })
}
