import { cleanLyricText, cleanSegment } from './clean'
import { LATEST_LYRIC_TIME, type LyricWord, MAX_LYRIC_WORDS } from './records'

const STAMP = String.raw`(\d{1,4}):([0-5]\d)(?:[.:](\d{1,3}))?`
const LINE_STAMP = new RegExp(String.raw`\s*\[${STAMP}\]`, 'y')
const WORD_STAMP = new RegExp(`^${STAMP}$`)
const ANGLE_TAG = /<(\d{1,4}:[^<>]*)>/g

const secondsOf = ([, minutes, seconds, fraction = '0']: RegExpMatchArray) =>
  Number(minutes) * 60 + Number(seconds) + Number(`0.${fraction}`)

/** The stamps at the start of a line, and the rest behind them; later ones are text. */
export function readStamps(line: string): { times: number[]; rest: string } {
  const times: number[] = []
  let end = 0
  LINE_STAMP.lastIndex = 0
  for (let stamp = LINE_STAMP.exec(line); stamp; stamp = LINE_STAMP.exec(line)) {
    times.push(secondsOf(stamp))
    end = LINE_STAMP.lastIndex
  }
  return { times, rest: line.slice(end) }
}

export interface TimedText {
  readonly text: string
  readonly words?: readonly LyricWord[]
}

/** The text of a line that begins at `start`, with its words where each has a sound stamp of its own. */
export function readTimedText(rest: string, start: number): TimedText {
  const text = cleanLyricText(rest.replace(ANGLE_TAG, ''))
  const words = readWords(rest, start)
  const isWhole = words.length > 0 && words.length <= MAX_LYRIC_WORDS
  return isWhole && words.map((word) => word.text).join('') === text ? { text, words } : { text }
}

/** None when a stamp is damaged or goes back in time. */
function readWords(rest: string, start: number): LyricWord[] {
  // Splitting by a pattern with a group puts the stamps at the odd places, between the pieces of text.
  const pieces = rest.split(ANGLE_TAG)
  if (pieces.length === 1) return []
  const words: { time: number; text: string }[] = []
  let time = start
  for (const [at, piece] of pieces.entries()) {
    if (at % 2 === 1) {
      const stamp = WORD_STAMP.exec(piece)
      const next = stamp ? secondsOf(stamp) : Number.NaN
      if (!(next >= time && next <= LATEST_LYRIC_TIME)) return []
      time = next
      continue
    }
    const text = cleanSegment(piece)
    const last = words.at(-1)
    if (text === '') continue
    if (last?.time === time) last.text += text
    else words.push({ time, text })
  }
  return trimmed(words)
}

/** The line has no blanks at its edges, so its outer words have none there either. */
function trimmed(words: { time: number; text: string }[]): LyricWord[] {
  const isText = ({ text }: LyricWord) => text.trim() !== ''
  const kept = words.slice(words.findIndex(isText), words.findLastIndex(isText) + 1)
  const [first] = kept
  const last = kept.at(-1)
  if (first) first.text = first.text.trimStart()
  if (last) last.text = last.text.trimEnd()
  return kept
}
