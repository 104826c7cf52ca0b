import { isCanceled } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { appleSeconds } from './apple-length'
import { asfSeconds } from './asf-length'
import { aviSeconds } from './avi-length'
import { matroskaSeconds } from './matroska-length'
import { mp4Seconds } from './mp4-length'
import { firstFrameIn, isPartOfSong } from './mpeg-frames'
import { oggSeconds } from './ogg-length'
import { type RangeReader, readingRanges } from './positioned-reads'

/** Encoders round to whole packets and count silence that nobody hears. */
export const LENGTH_TOLERANCE_SECONDS = 0.5

async function mpegSeconds(file: RangeReader): Promise<number | null> {
  const first = await firstFrameIn(file)
  return first && !(await isPartOfSong(file, first)) ? first.seconds : null
}

/** Each answers null for files that are not its own. */
const CONTAINERS = [
  oggSeconds,
  mp4Seconds,
  appleSeconds,
  asfSeconds,
  matroskaSeconds,
  aviSeconds,
  mpegSeconds,
]

export const damaged = (details?: string) => {
  const failure = audioError('无法完整解码此音频，请检查文件是否损坏或编码不受支持', 'invalid_audio')
  if (details) failure.details = details
  return failure
}

/**
 * Holds a decode against the length that its file declares: their decoders pass over what is lost
 * without a word, and a download that broke off plays like a whole song until its sudden end.
 */
export async function requireWholeLength(
  path: string,
  size: number,
  seconds: number,
  signal?: AbortSignal,
): Promise<void> {
  const declared = await declaredSeconds(path, size, signal)
  if (declared !== null && declared - seconds > LENGTH_TOLERANCE_SECONDS) {
    throw damaged(`${declared} s declared, ${seconds} s decoded`)
  }
}

/** Null where the container says nothing, or nothing that can be read. */
async function declaredSeconds(path: string, size: number, signal?: AbortSignal): Promise<number | null> {
  try {
    return await readingRanges(path, size, signal, async (file) => {
      for (const secondsOf of CONTAINERS) {
        const seconds = await secondsOf(file)
        if (seconds !== null) return seconds
      }
      return null
    })
  } catch (error) {
    if (isCanceled(error)) throw error
    return null
  }
}
