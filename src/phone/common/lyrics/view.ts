import { lyricDisplayPosition, lyricLineIndex, lyricWordIndex } from '#shared/lyrics/core'
import type { LineMotion } from '#shared/lyrics/line-motion'
import type { LyricLine, LyricsDocument, LyricWord } from '#shared/lyrics/records'
import { clamp } from '#shared/values'
import { make, setFlag, setText } from '../dom'
import { fitRows, makeRows } from './rows'

declare global {
  interface Window {
    /** Absent where the script of the motion didn't load: lines then change without it. */
    OmbrixLyricMotion?: { createLineMotion(host: HTMLElement): LineMotion<HTMLElement> }
  }
}

const SILENT_LINE = '♪'
/** How much of the time until the next line its motion may take. */
const GLIDE = 0.72

export interface LyricsFrame {
  readonly document: LyricsDocument | null
  /** Seconds of the file. */
  readonly position: number
  readonly trackId: string
  readonly playing: boolean
  readonly revision: string
  readonly trimMs: number
  readonly rate: number
  /** Of the letters; 1 is the usual size. */
  readonly scale: number
  /** Without a document, and before its first line. */
  readonly empty: string
  readonly intro: string
}

export interface LyricsView {
  /** Asked for in every frame; touches the page only when a line or word changes. */
  render(frame: LyricsFrame): void
}

/** What stands around a moment. The first line waits in the lower row. */
export function linesAt(document: LyricsDocument | null, seconds: number) {
  const index = lyricLineIndex(document ?? undefined, seconds)
  const textAt = (at: number) => document?.lines[at]?.text ?? ''
  return { index, previous: textAt(index - 1), current: textAt(index), next: textAt(index + 1) }
}

/** The line that is sung, between the one before and the one to come. */
export function create(host: HTMLElement): LyricsView {
  const rows = makeRows(host)
  const [previous, current, next] = rows
  const elements = [previous.row, current.row, next.row] as const
  const motion = window.OmbrixLyricMotion?.createLineMotion(host)
  let key = ''
  let scale = 1
  let words: HTMLElement[] = []
  let sung = -1
  let fitting = 0

  function fitNow(): void {
    cancelAnimationFrame(fitting)
    fitting = 0
    fitRows(host, rows, scale)
  }
  function fitSoon(): void {
    if (!fitting) fitting = requestAnimationFrame(fitNow)
  }
  if (typeof ResizeObserver === 'function') new ResizeObserver(fitSoon).observe(host)

  function showWords(line: LyricLine | undefined, text: string): void {
    setFlag(current.text, 'wordTimed', line?.words !== undefined)
    sung = -1
    words = (line?.words ?? []).map((word: LyricWord) => {
      const element = make('span', 'lyrics-word', word.text)
      element.dataset.sung = 'false'
      return element
    })
    current.text.textContent = words.length > 0 ? '' : text
    for (const word of words) current.text.append(word)
  }

  function light(reached: number): void {
    const [low, high] = reached < sung ? [reached, sung] : [sung, reached]
    for (let at = low + 1; at <= high && at < words.length; at++) setFlag(words[at]!, 'sung', at <= reached)
    sung = reached
  }

  return {
    render(frame) {
      const { document, rate, trimMs } = frame
      motion?.sample(frame.position, rate, frame.playing)
      const seconds = lyricDisplayPosition(frame.position, trimMs, rate)
      const lines = linesAt(document, seconds)
      const line = document?.lines[lines.index]
      const isIntro = document !== null && lines.index < 0
      const text = !document
        ? frame.empty
        : isIntro
          ? frame.intro
          : lines.current.trim()
            ? lines.current
            : SILENT_LINE
      const size = Number.isFinite(frame.scale) ? clamp(frame.scale, 0.7, 2) : 1

      const layout = document
        ? [frame.trackId, frame.revision || document.id, document.offsetMs, trimMs, rate, size].join('\u0001')
        : ''
      const newKey = [layout, lines.index, lines.previous, text, lines.next, size].join('\u0002')
      if (newKey !== key) {
        key = newKey
        scale = size
        showWords(line, text)
        setText(previous.text, lines.previous)
        setText(next.text, lines.next)
        setFlag(host, 'empty', document === null)
        setFlag(host, 'intro', isIntro)
        if (motion) {
          // The motion starts from where the new texts stand.
          fitNow()
          const end = document?.lines[lines.index + 1]?.time ?? Number.POSITIVE_INFINITY
          motion.place(elements, {
            line: lines.index,
            key: layout,
            upperText: lines.previous,
            lengthMs: (GLIDE * (end - (line?.time ?? 0)) * 1000) / (rate || 1),
          })
        } else {
          fitSoon()
        }
      }
      if (words.length > 0) {
        const reached = lyricWordIndex(document ?? undefined, seconds, lines.index)
        if (reached !== sung) light(reached)
      }
    },
  }
}
