import { type CSSProperties, type PointerEvent, useState } from 'react'
import { cueLabel } from '#shared/show/cards'
import type { Track } from '#shared/show/records'
import { Slider } from '../../controls/slider'
import { t } from '../../text/i18n'
import type { ChangeDisplay } from '../display-settings'

/** Whose words these are. */
export function LyricsTitle({ track }: { track: Track | null }) {
  return (
    <section className="board-cards">
      <div className="current">
        <span className="board-label">{t('同步歌词')}</span>
        <strong>{track ? cueLabel(track) : t('等待曲目')}</strong>
      </div>
    </section>
  )
}

interface LyricsFootProps {
  /** Its name. */
  show: string
  trimMs: number
  change: ChangeDisplay
}

export function LyricsFoot({ show, trimMs, change }: LyricsFootProps) {
  return (
    <footer className="lyrics-foot">
      <span className="cut">{show}</span>
      <LyricTrim trimMs={trimMs} onChange={(lyricTrimMs) => change({ lyricTrimMs })} />
      <span className="cut">{t('只读歌词 · 声音从电脑输出')}</span>
    </footer>
  )
}

const LIMIT_MS = 3000

const spoken = (trimMs: number) => {
  const seconds = (Math.abs(trimMs) / 1000).toFixed(1)
  if (trimMs === 0) return t('居中时，歌词默认提前 0.5 秒显示')
  return t(trimMs < 0 ? '比默认提前 {0} 秒' : '比默认延后 {0} 秒', [seconds])
}

/** Moves the lyrics against the music. It is a thin line until somebody reaches for it. */
function LyricTrim({ trimMs, onChange }: { trimMs: number; onChange: (trimMs: number) => void }) {
  const [reached, setReached] = useState(false)
  const sign = trimMs > 0 ? '+' : trimMs < 0 ? '−' : ''
  const at = { '--trim-at': `${(trimMs + LIMIT_MS) / 60}%` } as CSSProperties
  /** A mouse reaches it by lying on it, a finger or a pen by pressing it. */
  const letGo = ({ pointerType }: PointerEvent) => pointerType !== 'mouse' && setReached(false)
  return (
    <label className="lyric-trim" data-reached={reached} style={at}>
      <output className="figure">{`${sign}${(Math.abs(trimMs) / 1000).toFixed(1)} s`}</output>
      <Slider
        aria-label={t('歌词微调')}
        aria-valuetext={spoken(trimMs)}
        min={-LIMIT_MS}
        max={LIMIT_MS}
        step={100}
        value={trimMs}
        onChange={onChange}
        onPointerMove={({ pointerType }) => pointerType === 'mouse' && setReached(true)}
        onPointerLeave={() => setReached(false)}
        onPointerDown={({ isPrimary }) => isPrimary && setReached(true)}
        onPointerUp={letGo}
        onPointerCancel={letGo}
        onLostPointerCapture={letGo}
      />
    </label>
  )
}
