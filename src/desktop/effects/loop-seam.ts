import { open, readFile } from 'node:fs/promises'
import { PITCH_RATE, SEAM_FRAMES } from './pitch-filter'

const BYTES = 4
/** Over which the end of a copy turns into what leads to its beginning. */
const BLEND = PITCH_RATE / 100
/** How far from the end that is looked for. */
const REACH = (PITCH_RATE * 3) / 100

/**
 * The last moment of a copy, so that its beginning may follow at once. `around` is the sound before and behind the
 * end, where the song has begun anew: there stands the place that sounds most like the beginning.
 */
function loopingEnd(beginning: Float32Array, around: Float32Array, channels: number): Float32Array {
  const end = SEAM_FRAMES
  let [best, least] = [end, Number.POSITIVE_INFINITY]
  for (let place = end - REACH; place <= end + REACH; place++) {
    let difference = 0
    for (let at = 0; at < BLEND * channels && difference < least; at++) {
      difference += (around[place * channels + at]! - beginning[at]!) ** 2
    }
    if (difference < least) [best, least] = [place, difference]
  }
  return Float32Array.from({ length: BLEND * channels }, (_, at) => {
    const share = (Math.floor(at / channels) + 1) / BLEND
    const own = around[(end - BLEND) * channels + at]!
    const leading = around[(best - BLEND) * channels + at]!
    return own + (leading - own) * share
  })
}

/** Writes that moment into a finished copy of 32-bit floats, whose samples are the end of its file. */
export async function closeLoop(path: string, frames: number, seamPath: string): Promise<void> {
  const seam = await readFile(seamPath)
  const channels = seam.length / (2 * SEAM_FRAMES * BYTES)
  // A song shorter than this has no seam to speak of.
  if (!Number.isInteger(channels) || channels === 0 || frames < SEAM_FRAMES) return
  const file = await open(path, 'r+')
  try {
    const { size } = await file.stat()
    const beginning = new Float32Array(BLEND * channels)
    await file.read(new Uint8Array(beginning.buffer), { position: size - frames * channels * BYTES })
    const around = new Float32Array(new Uint8Array(seam).buffer)
    const end = loopingEnd(beginning, around, channels)
    await file.write(Buffer.from(end.buffer), 0, end.byteLength, size - end.byteLength)
  } finally {
    await file.close()
  }
}
