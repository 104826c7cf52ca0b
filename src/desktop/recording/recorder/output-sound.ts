import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { BYTES_PER_SAMPLE } from '../capture/header'
import type { Output } from './outputs'

/** Why the sound ended: as asked, since its output went away, or since whoever brings it has died. */
export type SoundEnd = 'stopped' | 'moved' | 'broken'

export interface SoundListener {
  /** The true rate, told before the first samples. */
  onRate(rate: number): void
  /** Whole frames, as 32-bit floats in a buffer of their own. */
  onFrames(samples: Float32Array<ArrayBuffer>): void
  onEnd(end: SoundEnd): void
}

/** Hears what an output plays, until `stop`. */
export function hearOutput({ monitor, channels }: Output, listener: SoundListener): { stop(): void } {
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

  createInterface({ input: child.stderr }).on('line', (line) => {
    const rate = line.match(/Using sample spec '\S+ \d+ch (\d+)Hz'/)?.[1]
    if (rate) listener.onRate(Number(rate))
    // The server goes on with another source by itself, and that may be a microphone.
    if (line.includes('Stream moved to device')) finish('moved')
  })

  const frame = channels * BYTES_PER_SAMPLE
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
  child.once('close', () => setImmediate(() => listener.onEnd(end ?? 'broken')))
  return { stop: () => finish('stopped') }
}
