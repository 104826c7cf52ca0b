import { ENTRY_STEP_SECONDS, FIRST_ENTRY_SECONDS, type SongEntries } from '#shared/media/song-entries'
import type { MpegFrame } from '../../media/checks/mpeg-frames'

/** Frames that follow each other: a decoder may begin at the first. */
export interface Piece {
  /** How many frames of the song lie before it. */
  readonly first: number
  readonly frames: number
  /** Where they lie in the file, with some bytes around them. */
  readonly from: number
  readonly to: number
  /** Where the first one is expected, from there on. */
  readonly at: number
  /** Into how many stretches they fall: a copy has heads of its own between them. */
  readonly stretches: number
}

export interface Pieces {
  /** Of all frames. */
  readonly format: Pick<MpegFrame, 'sampleRate' | 'samples' | 'meanLength'>
  /** What an MP4 file tells before its sound. */
  readonly head: Buffer
  readonly pieces: readonly Piece[]
}

/** The first frame of each piece. */
export function cutFrames(
  { sampleRate, samples }: Pieces['format'],
  frames: number,
  entries: SongEntries,
): number[] {
  const cuts = [0]
  for (let seconds = FIRST_ENTRY_SECONDS[entries] || ENTRY_STEP_SECONDS; ; seconds += ENTRY_STEP_SECONDS) {
    const frame = Math.ceil((seconds * sampleRate) / samples)
    if (frame >= frames) return cuts
    cuts.push(frame)
  }
}
