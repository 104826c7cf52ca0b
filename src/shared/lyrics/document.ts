import { isRecord } from '../values'
import { asGiven, listAsGiven } from './as-given'
import { cleanLyricText, cleanSegment, fileNameOf } from './clean'
import {
  LATEST_LYRIC_TIME,
  type LyricLine,
  type LyricsDocument,
  type LyricWord,
  MAX_LINE_TEXT,
  MAX_LYRIC_LINES,
  MAX_LYRIC_NAME,
  MAX_LYRIC_TEXT,
  MAX_LYRIC_WORDS,
  MAX_OFFSET_MS,
} from './records'

const EARLIEST = -MAX_OFFSET_MS / 1000

const isTextUpTo = (value: unknown, limit: number): value is string =>
  typeof value === 'string' && value.length <= limit

/** A time later than the one before, within a day. */
const isLaterThan = (time: unknown, previous: number): time is number =>
  typeof time === 'number' && time > previous && time <= LATEST_LYRIC_TIME

/** The words of a line, or nothing unless they are in order and give exactly its text. */
function usableWords(words: unknown, line: LyricLine, end: number): readonly LyricWord[] | undefined {
  if (!Array.isArray(words) || words.length > MAX_LYRIC_WORDS || line.text === '') return undefined
  const kept: LyricWord[] = []
  let covered = 0
  for (const word of words) {
    if (!isRecord(word) || !isTextUpTo(word.text, MAX_LINE_TEXT)) return undefined
    const { time } = word
    const previous = kept.at(-1)
    if (!isLaterThan(time, previous?.time ?? Number.NEGATIVE_INFINITY) || time < line.time || time >= end) {
      return undefined
    }
    const text = cleanSegment(word.text)
    if (text === '' || !line.text.startsWith(text, covered)) return undefined
    covered += text.length
    kept.push(asGiven(word, { time, text }))
  }
  return covered === line.text.length ? listAsGiven(words, kept) : undefined
}

/** Where a line ends: with the next one. */
const endOf = (next: unknown): number =>
  isRecord(next) && typeof next.time === 'number' ? next.time : Number.POSITIVE_INFINITY

function usableLines(rows: readonly unknown[]): readonly LyricLine[] | undefined {
  const lines: LyricLine[] = []
  let length = 0
  for (const [index, row] of rows.entries()) {
    if (!isRecord(row) || !isTextUpTo(row.text, MAX_LINE_TEXT)) return undefined
    const { time } = row
    if (!isLaterThan(time, lines.at(-1)?.time ?? Number.NEGATIVE_INFINITY) || time < EARLIEST)
      return undefined
    const line = { time, text: cleanLyricText(row.text) }
    length += line.text.length
    if (length > MAX_LYRIC_TEXT) return undefined
    const words = row.words ? usableWords(row.words, line, endOf(rows[index + 1])) : undefined
    lines.push(asGiven(row, words ? { ...line, words } : line))
  }
  return length > 0 ? listAsGiven(rows, lines) : undefined
}

function cleanDocument(value: unknown): LyricsDocument | undefined {
  if (!isRecord(value) || value.version !== 1) return undefined
  const { id, fileName, offsetMs, lines: rows, match } = value
  if (typeof id !== 'string' || !/^[A-Za-z0-9_.:-]{1,128}$/.test(id)) return undefined
  if (!isTextUpTo(fileName, MAX_LYRIC_NAME)) return undefined
  if (!Number.isInteger(offsetMs) || Math.abs(offsetMs as number) > MAX_OFFSET_MS) return undefined
  if (!Array.isArray(rows) || rows.length === 0 || rows.length > MAX_LYRIC_LINES) return undefined
  const lines = usableLines(rows)
  if (!lines) return undefined
  const nameOf = (text: unknown) => (isTextUpTo(text, MAX_LYRIC_NAME) && cleanLyricText(text)) || undefined
  const title = nameOf(value.title)
  const artist = nameOf(value.artist)
  return asGiven(value, {
    version: 1,
    id,
    fileName: cleanLyricText(fileNameOf(fileName)),
    offsetMs: offsetMs as number,
    lines,
    ...(title !== undefined && { title }),
    ...(artist !== undefined && { artist }),
    ...((match === 'manual' || match === 'auto') && { match }),
  })
}

const known = new WeakMap<object, LyricsDocument | undefined>()

/**
 * A document from anywhere in its one valid form, or nothing when it can't be used. A document in that form
 * is the answer itself, and each record is looked at once, however often it is saved, sent or shown.
 */
export function normalizeLyrics(value: unknown): LyricsDocument | undefined {
  if (!isRecord(value)) return undefined
  if (known.has(value)) return known.get(value)
  const result = cleanDocument(value)
  known.set(value, result)
  if (result) known.set(result, result)
  return result
}
