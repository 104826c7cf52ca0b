import type { Track } from '#shared/show/records'
import { readLevels, safeLevel } from '../../waveform/levels'

/** A phone's screen shows no more. */
const MOST_VALUES = 384

/** The card's sound in as few values as a phone draws, out of what the page holds anyway. */
export function phoneWaveform(track: Pick<Track, 'waveform' | 'waveformDetail'> | null): readonly number[] {
  const detail = track?.waveformDetail && readLevels(track.waveformDetail)
  const levels = detail?.length ? detail : (track?.waveform ?? [])
  const count = Math.min(MOST_VALUES, levels.length)
  const edge = (at: number) => Math.floor((at * levels.length) / count)
  return Array.from({ length: count }, (_, at) => {
    let highest = 0
    for (let from = edge(at); from < edge(at + 1); from += 1) {
      highest = Math.max(highest, safeLevel(levels[from]!))
    }
    return Math.round(highest * 1000) / 1000
  })
}
