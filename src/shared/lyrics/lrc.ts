import { utf8Length } from '../text/utf8-length'
import { cleanLyricText, fileNameOf } from './clean'
import { contentId } from './content-id'
import { normalizeLyrics } from './document'
import { readStamps, readTimedText, type TimedText } from './lrc-line'
import {
  LATEST_LYRIC_TIME,
  type LyricLine,
  type LyricsDocument,
  type LyricWord,
  MAX_LINE_TEXT,
  MAX_LRC_BYTES,
  MAX_LYRIC_LINES,
  MAX_LYRIC_NAME,
  MAX_LYRIC_TEXT,
  MAX_OFFSET_MS,
} from './records'

const TAG = /^\s*\[(ti|ar|offset)\s*:(.*?)\]\s*$/i

/** What a file says beside its lines. */
interface Tags {
  title?: string
  artist?: string
  offsetMs: number
}

function takeTag(tags: Tags, name: string, given: string): void {
  const value = given.trim()
  if (name === 'offset') {
    const offsetMs = /^[+-]?\d+$/.test(value) ? Number(value) : Number.NaN
    if (Math.abs(offsetMs) <= MAX_OFFSET_MS) tags.offsetMs = offsetMs
  } else if (value !== '' && value.length <= MAX_LYRIC_NAME) {
    tags[name === 'ti' ? 'title' : 'artist'] = cleanLyricText(value)
  }
}

const toMillisecond = (seconds: number) => Math.round(seconds * 1000) / 1000

const shifted = (words: readonly LyricWord[] | undefined, seconds: number) =>
  words?.map(({ time, text }) => ({ time: toMillisecond(time + seconds), text }))

/** Every line at each of its stamps, in the order of the file. */
function readLines(text: string): { lines: LyricLine[]; tags: Tags } {
  const lines: LyricLine[] = []
  const tags: Tags = { offsetMs: 0 }
  let wordCount = 0
  for (const row of text.replace(/^\ufeff/, '').split(/\r\n|\n|\r/)) {
    const tag = TAG.exec(row)
    if (tag) {
      takeTag(tags, tag[1]!.toLowerCase(), tag[2]!)
      continue
    }
    const { times, rest } = readStamps(row)
    const [first] = times
    if (first === undefined) continue
    if (times.some((time) => time > LATEST_LYRIC_TIME)) throw new Error('歌词时间超过 24 小时')
    if (lines.length + times.length > MAX_LYRIC_LINES) throw new Error('单份歌词最多支持 2000 句')
    const timed = readTimedText(rest, first)
    if (timed.text.length > MAX_LINE_TEXT) throw new Error('单句歌词过长，请将长段文字拆分为多句')
    // A line with many stamps would multiply its words.
    const added = (timed.words?.length ?? 0) * times.length
    const words = wordCount + added <= MAX_LYRIC_TEXT ? timed.words : undefined
    if (words) wordCount += added
    for (const time of times) {
      lines.push({ time, text: timed.text, ...(words && { words: shifted(words, time - first) }) })
    }
  }
  return { lines, tags }
}

const isSameWords = (one: LyricLine, other: TimedText) =>
  one.words?.length === other.words?.length &&
  (one.words ?? []).every(
    ({ time, text }, at) => other.words?.[at]?.time === time && other.words[at].text === text,
  )

/** Two lines of the same instant, such as a verse and its translation, as one. */
function joined(one: LyricLine, other: LyricLine): LyricLine {
  const { time, text } = one
  if (other.text === '' || other.text === text) return isSameWords(one, other) ? one : { time, text }
  const both = text === '' ? other.text : `${text} · ${other.text}`
  if (both.length > MAX_LINE_TEXT) throw new Error('同一时间的歌词文字过长')
  return { time, text: both }
}

/** In order of time, moved by the file's own offset, and each time once. */
function inOrder(events: readonly LyricLine[], offsetMs: number): LyricLine[] {
  const lines: LyricLine[] = []
  for (const event of events.toSorted((a, b) => a.time - b.time)) {
    const words = shifted(event.words, -offsetMs / 1000)
    const line = {
      time: toMillisecond(event.time - offsetMs / 1000),
      text: event.text,
      ...(words && { words }),
    }
    const last = lines.at(-1)
    if (last?.time === line.time) lines[lines.length - 1] = joined(last, line)
    else lines.push(line)
  }
  return lines
}

/** The document of an LRC text; rejects with words for the operator. */
export function parseLrc(text: string, name = '歌词.lrc'): LyricsDocument {
  if (text.length > MAX_LRC_BYTES || utf8Length(text) > MAX_LRC_BYTES) throw new Error('歌词文件超过 1 MB')
  const fileName = cleanLyricText(fileNameOf(name))
  if (fileName === '' || fileName.length > MAX_LYRIC_NAME) throw new Error('歌词文件名无效')

  const { lines: events, tags } = readLines(text)
  const { offsetMs, ...names } = tags
  const lines = inOrder(events, offsetMs)
  if (lines.every((line) => line.text === '')) {
    throw new Error('未找到带时间标记的歌词，请导入有效的 LRC 文件')
  }
  if (lines.reduce((length, line) => length + line.text.length, 0) > MAX_LYRIC_TEXT) {
    throw new Error('歌词内容过长，请精简后重试')
  }
  // Named before the last cleaning, in the order of the file: libraries elsewhere hold these identifiers.
  const content = { fileName, ...names, lines }
  const document = normalizeLyrics({ version: 1, id: contentId(content), ...content, offsetMs: 0 })
  if (!document) throw new Error('歌词时间或内容无效，请检查 LRC 文件')
  return document
}
