import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { frameBytes } from '../../capture/header'
import type { SoundEnd, SoundListener } from '../system-sound'
import type { MonitoredOutput } from './outputs'

/** Hears what an output plays, until `stop`. */
export function hearMonitor(
  { monitor, channels }: MonitoredOutput,
  listener: SoundListener,
  stop: AbortSignal,
): Promise<SoundEnd> {
  const child = spawn(
    'parec',
    [
      ...['-v', '--raw', '--format=float32le', `--channels=${channels}`, '--fix-rate', '--latency-msec=50'],
      ...['-d', monitor],
    ],
    { stdio: ['ignore', 'pipe', 'pipe'], env: { ...process.env, LC_ALL: 'C' } },
  )
  let end: SoundEnd | null = null
  const finish = (why: SoundEnd) => {
    end ??= why
    child.kill()
  }
  child.on('error', () => finish('broken'))
  stop.addEventListener('abort', () => finish('stopped'))

  createInterface({ input: child.stderr }).on('line', (line) => {
    const rate = line.match(/Using sample spec '\S+ \d+ch (\d+)Hz'/)?.[1]
    if (rate) listener.onFormat({ rate: Number(rate), channels })
    // The server goes on with another source by itself, and that may be a microphone.
    if (line.includes('Stream moved to device')) finish('moved')
  })

  const frame = frameBytes(channels)
  let rest = Buffer.alloc(0)
  child.stdout.on('data', (chunk: Buffer) => {
    // What came with the news of a move is looked at after that news.
    setImmediate(() => {
      if (end === 'moved') return
      const bytes = Buffer.concat([rest, chunk])
      const whole = bytes.length - (bytes.length % frame)
      rest = bytes.subarray(whole)
      if (whole > 0) listener.onFrames(new Float32Array(new Uint8Array(bytes.subarray(0, whole)).buffer))
    })
  })
  return new Promise((resolve) => {
    child.once('close', () => setImmediate(() => resolve(end ?? 'broken')))
  })
}
