import { memo, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { normalizeLyrics } from '#shared/lyrics/document'
import type { LineMotion } from '#shared/lyrics/line-motion'
import { lyricDisplayPosition, lyricLineIndex, lyricWordIndex } from '#shared/lyrics/position'
import type { LyricsDocument, TrackLyrics } from '#shared/lyrics/records'
import './lyrics.css'
import { playbackClock } from '../../audio/clock'
import { createLineMotion } from '../../lyrics/line-motion'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { fitLine } from './fit-line'
import { subscribeVisiblePrimary } from './visible-primary'

/** Keeps the height of a row without words. */
const BLANK = '\u00a0'
const GLIDE_MS = 720

interface MonitorLyricsProps {
  lyrics: TrackLyrics | undefined
  trackId: string | null
  /** In percent. */
  textScale: number
  trimMs: number
  playbackRate: number
  playing: boolean
}

/** The line that is sung between the one before and the one to come. */
export const MonitorLyrics = memo(function MonitorLyrics(props: MonitorLyricsProps) {
  const { lyrics, trackId, textScale, trimMs, playbackRate, playing } = props
  useUiPreferences()
  const document = useMemo(() => normalizeLyrics(lyrics) ?? undefined, [lyrics])
  const pane = useRef<HTMLDivElement>(null)
  const motion = useRef<LineMotion<HTMLElement>>(null)
  const readLine = () => lyricLineIndex(document, displayPosition(trimMs, playbackRate))
  const [, redraw] = useState(0)
  const line = readLine()
  const shownLine = useRef(line)
  shownLine.current = line

  useLayoutEffect(() => {
    const own = createLineMotion(pane.current!)
    motion.current = own
    return () => own.destroy()
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: `readLine` is made of these
  useLayoutEffect(
    () =>
      subscribeVisiblePrimary(pane.current!, () => {
        motion.current?.sample(playbackClock.getPrimary(), playbackRate, playing)
        if (readLine() !== shownLine.current) redraw((times) => times + 1)
      }),
    [document, trimMs, playbackRate, playing],
  )

  const [before, now, next] = [line - 1, line, line + 1].map((at) => document?.lines[at]?.text ?? '')
  const words = document?.lines[line]?.words
  useFittedLines(pane, [before, now, next, textScale, words])

  const key = document
    ? [trackId, document.id, document.offsetMs, textScale, trimMs, playbackRate].join('\u0001')
    : ''
  useLayoutEffect(() => {
    const rows = Array.from(pane.current!.children) as [HTMLElement, HTMLElement, HTMLElement]
    const upcoming = document?.lines[line + 1]?.time ?? Number.POSITIVE_INFINITY
    const gap = upcoming - (document?.lines[line]?.time ?? 0)
    const lengthMs = (GLIDE_MS * gap) / (playbackRate || 1)
    motion.current?.place(rows, { line, key, upperText: before!, lengthMs })
  }, [document, line, key, before, playbackRate])

  const empty = !document?.lines.length || !now
  return (
    <div
      ref={pane}
      className="monitor-lyrics"
      style={{ '--text-scale': textScale / 100 } as React.CSSProperties}
    >
      <p>
        <span>{before || BLANK}</span>
      </p>
      <p className="current" data-empty={empty}>
        {words && document ? (
          <Words
            key={`${trackId} ${document.id} ${line}`}
            {...{ document, line, trimMs, playbackRate }}
            texts={words.map(({ text }) => text)}
          />
        ) : (
          <span key={`${trackId} ${document?.id} ${line}`}>{now || silence(document, trackId, line)}</span>
        )}
      </p>
      <p>
        <span>{next || BLANK}</span>
      </p>
    </div>
  )
})

const displayPosition = (trimMs: number, rate: number) =>
  lyricDisplayPosition(playbackClock.getPrimary(), trimMs, rate)

function silence(document: LyricsDocument | undefined, trackId: string | null, line: number): string {
  if (document?.lines.length) return t(line < 0 ? '前奏 · 等待歌词' : '间奏')
  return t(trackId ? '此曲尚未匹配歌词' : '等待播放歌曲')
}

interface WordsProps {
  document: LyricsDocument
  line: number
  texts: readonly string[]
  trimMs: number
  playbackRate: number
}

/** The current line, lit word by word; React draws it once. */
function Words({ document, line, texts, trimMs, playbackRate }: WordsProps) {
  const row = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const words = Array.from(row.current!.children) as HTMLElement[]
    for (const word of words) word.dataset.sung = 'false'
    let painted = -1
    return subscribeVisiblePrimary(row.current!, () => {
      const reached = lyricWordIndex(document, displayPosition(trimMs, playbackRate), line)
      if (reached === painted) return
      const [low, high] = reached < painted ? [reached, painted] : [painted, reached]
      for (const [at, word] of words.entries()) {
        if (at > low && at <= high) word.dataset.sung = String(at <= reached)
      }
      painted = reached
    })
  }, [document, line, trimMs, playbackRate])
  return (
    <span ref={row} className="words">
      {texts.map((text, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the words of a line never change their order
        <span key={at} data-sung="false">
          {text}
        </span>
      ))}
    </span>
  )
}

/** Long lines shrink, so that rows keep their height and nothing wraps. */
function useFittedLines(pane: React.RefObject<HTMLElement | null>, contents: readonly unknown[]): void {
  const fit = () => {
    for (const row of pane.current?.children ?? []) fitLine(row as HTMLElement)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the lines are fitted when what they show is another
  useLayoutEffect(fit, contents)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads what stands there
  useEffect(() => {
    const view = pane.current!.ownerDocument.defaultView!
    const observer = new view.ResizeObserver(fit)
    observer.observe(pane.current!)
    view.document.fonts?.ready.then(fit)
    return () => observer.disconnect()
  }, [])
}
