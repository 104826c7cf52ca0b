import { textHash } from '../lyrics/content-id'
import { isAudioTrack, type Project, type Track } from '../show/records'

interface Writing {
  readonly pieces: readonly string[]
  readonly mark: string
}

const known = new WeakMap<Track, Writing>()

/** Worked out once for each card record. */
function writingOf(card: Track): Writing {
  let writing = known.get(card)
  if (!writing) {
    const pieces = written(card).map((piece) => textHash(JSON.stringify(piece)))
    writing = { pieces, mark: textHash(pieces.join()) }
    known.set(card, writing)
  }
  return writing
}

function written(card: Track): unknown[] {
  if (!isAudioTrack(card)) return card.noteText?.trim() ? [card.noteText] : []
  const { id, lyrics, waveformMarkers = [], waveformMarkerLinks = [] } = card
  return [
    ...(lyrics ? [[id, lyrics.lines]] : []),
    ...waveformMarkers.map((time) => [id, time]),
    ...waveformMarkerLinks.map(({ time, targetId }) => [id, time, targetId]),
  ]
}

/**
 * Stands for what people have written into a show: the words of its text cards, and lyrics, markers and their links.
 * Another mark means that somebody has written something since.
 */
export function writingMark({ tracks }: Project): string {
  const marks = tracks.map((card) => writingOf(card).mark)
  return textHash(marks.sort().join())
}

/** Whether the next version of a show lacks something that people have written into it, and that stands nowhere else. */
export function losesWriting(before: Project, next: Project): boolean {
  if (before.keptWriting === writingMark(before)) return false
  const left = new Set(next.tracks.flatMap((card) => writingOf(card).pieces))
  return before.tracks.some((card) => writingOf(card).pieces.some((piece) => !left.has(piece)))
}
