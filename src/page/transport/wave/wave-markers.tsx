/*
 * Draws a card's markers over the visible part of its waveform and finds them again under the
 * pointer. The two halves meet in the DOM: drawing writes each marker's time into
 * `data-marker-time` and puts its badge first inside it, and the hit test and `markerTime` rely on
 * both. A change to the class name, the attribute or the badge's place has to be made on both
 * sides.
 */
import { memo } from 'react'
import type { WaveformMarkerLink } from '#shared/show/records'
import { formatPlaybackTime } from '#shared/text/time'
import './wave-markers.css'
import type { MarkerLinkTarget } from '../../player/commands/display'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { type WaveformViewport, waveformCueRatio } from './viewport'

interface WaveMarkersProps {
  markers: readonly number[]
  duration: number
  viewport: WaveformViewport
  links: readonly WaveformMarkerLink[]
  targets: readonly MarkerLinkTarget[]
  platform: string
}

/** The saved markers of a card, with the numbers that they have in the whole card. */
export const WaveMarkers = memo(function WaveMarkers({
  markers,
  duration,
  viewport,
  links,
  targets,
  platform,
}: WaveMarkersProps) {
  useUiPreferences()
  const linkHint =
    platform === 'darwin'
      ? t('按住 Command 或 Option 拖到音乐卡片建立关联')
      : t('按住 Alt 拖到音乐卡片建立关联')

  const describe = (seconds: number, number: number, link: WaveformMarkerLink | undefined) => {
    // A link may name a card that isn't among the targets; the hint then shows a general title.
    const target = link && targets.find(({ id }) => id === link.targetId)
    const parts = [`${t('标记')} ${number}`, formatPlaybackTime(seconds, true)]
    if (link) {
      parts[1] += ` → ${target?.title ?? t('关联音乐')}`
      parts.push(t('右键解除关联'))
    }
    return [...parts, linkHint, t('按住 Ctrl 点击删除标记')].join(' · ')
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div className="wave-markers" role="group" aria-label={t('波形标记')}>
      {markers.map((seconds, at) => {
        const ratio = waveformCueRatio(seconds, duration, viewport)
        // Skips a marker outside the view without renumbering the rest, since the number comes
        // from the place in the full list.
        if (ratio === null) return null
        // Times must be exactly equal, and only the first link of a marker is named in its hint.
        const link = links.find(({ time }) => time === seconds)
        return (
          <i
            key={seconds}
            className={link ? 'wave-marker linked' : 'wave-marker'}
            style={{ left: `${ratio * 100}%` }}
            data-marker-time={seconds}
          >
            <b title={describe(seconds, at + 1, link)}>{at + 1}</b>
          </i>
        )
      })}
    </div>
  )
})

/** How near the pointer has to be to a marker's line. */
const LINE_REACH = 4

/** The marker under a point of the window: the badge that lies on top, else a line close by. */
export function hitWaveformMarker(frame: HTMLElement, x: number, y: number): HTMLElement | null {
  // Reversed, because of overlapping markers the one later in the document normally lies on top.
  const markers = [...frame.querySelectorAll<HTMLElement>('.wave-marker')].reverse()
  const onBadge = markers.find((marker) => {
    const badge = marker.firstElementChild!.getBoundingClientRect()
    return x >= badge.left && x <= badge.right && y >= badge.top && y <= badge.bottom
  })
  if (onBadge) return onBadge
  const { top, bottom } = frame.getBoundingClientRect()
  if (y < top || y > bottom) return null
  // A marker whose left edge is at 100 is hit from 96 to 104. Where several are in reach the last
  // drawn wins, not the nearest.
  return markers.find((marker) => Math.abs(marker.getBoundingClientRect().left - x) <= LINE_REACH) ?? null
}

export const markerTime = (marker: HTMLElement) => Number(marker.dataset.markerTime)
