import { type SyntheticEvent, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { formatPlaybackTime } from '#shared/text/time'
import '../../controls/surfaces/surface.css'
import '../../controls/surfaces/popover.css'
import './marker-link-popover.css'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { useDismiss } from '../../controls/surfaces/use-dismiss'
import { isPointerInteraction } from '../../keyboard/playback-focus'
import { MARK, marked } from '../../marks'
import { t } from '../../text/i18n'

/** One link: the card whose marker it is, and the name of the card at its other end. */
export interface MarkerLinkEntry {
  readonly sourceId: string
  readonly time: number
  readonly title: string
}

export interface Point {
  readonly x: number
  readonly y: number
}

export type UnlinkMarker = (sourceId: string, time: number) => void

interface MarkerLinkPopoverProps {
  anchor: Point
  entries: readonly MarkerLinkEntry[]
  /** Without it the links can only be looked at. */
  onUnlink?: UnlinkMarker | undefined
  onClose: () => void
  /** A source text. */
  heading?: string
}

const PAGE_SIZE = 20
const MARGIN = 12
const WIDTH = 340
const HEIGHT = 380

/** What React passes on from here would reach the card or waveform that opened it. */
const keepInside = (event: SyntheticEvent) => event.stopPropagation()

/** Lists marker links, and lets the operator undo them. */
export function MarkerLinkPopover(props: MarkerLinkPopoverProps) {
  return props.entries.length > 0 ? createPortal(<OpenPopover {...props} />, document.body) : null
}

function OpenPopover({
  anchor,
  entries,
  onUnlink,
  onClose,
  heading = '标记关联来源',
}: MarkerLinkPopoverProps) {
  const surface = useRef<HTMLDivElement>(null)
  const [chosenPage, setPage] = useState(0)
  useDismiss(surface, onClose)
  useMovedAway(surface, onClose)

  const pages = Math.ceil(entries.length / PAGE_SIZE)
  const page = Math.min(chosenPage, pages - 1)
  const width = Math.min(WIDTH, window.innerWidth - 2 * MARGIN)
  const maxHeight = Math.min(HEIGHT, window.innerHeight - 2 * MARGIN)
  const left = Math.max(MARGIN, Math.min(anchor.x, window.innerWidth - width - MARGIN))
  const top = Math.max(MARGIN, Math.min(anchor.y + 8, window.innerHeight - maxHeight - MARGIN))

  return (
    <div
      ref={surface}
      role="dialog"
      aria-label={t(heading)}
      tabIndex={-1}
      className="popover floating marker-link-popover"
      style={{ left, top, width, maxHeight }}
      {...marked(MARK.keyExempt)}
      onPointerDown={keepInside}
      onMouseDown={keepInside}
      onClick={keepInside}
      onDoubleClick={keepInside}
      onContextMenu={keepInside}
      onKeyDown={(event) => event.key !== 'Escape' && event.stopPropagation()}
    >
      <header>
        <Icon name="link" />
        <span className="cut">{t(heading)}</span>
        <Button look="quiet" dense icon="close" label={t('关闭')} onClick={onClose} />
      </header>
      <p className="note">{t('主曲播放到标记时，将叠加播放关联音乐。')}</p>
      <ul>
        {entries.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map(({ sourceId, time, title }) => (
          <li key={`${sourceId}|${time}`} className="row">
            <span>
              <strong className="cut" title={title}>
                {title}
              </strong>
              <small className="figure soft">
                {t('标记')} · {formatPlaybackTime(time, true)}
              </small>
            </span>
            {onUnlink && (
              <Button dense onClick={() => onUnlink(sourceId, time)}>
                {t('解除')}
              </Button>
            )}
          </li>
        ))}
      </ul>
      {pages > 1 && (
        <footer className="figure">
          <Button dense disabled={page === 0} onClick={() => setPage(page - 1)}>
            ‹
          </Button>
          {page + 1} / {pages}
          <Button dense disabled={page === pages - 1} onClick={() => setPage(page + 1)}>
            ›
          </Button>
        </footer>
      )}
    </div>
  )
}

/** Whatever moves the anchor away closes the popover. Who opened it with a key goes on inside it. */
function useMovedAway(surface: { current: HTMLElement | null }, close: () => void): void {
  const onClose = useEffectEvent(close)
  useLayoutEffect(() => {
    if (!isPointerInteraction(document)) surface.current?.focus({ preventScroll: true })
    const resized = () => onClose()
    const scrolled = (event: Event) => {
      if (!surface.current?.contains(event.target as Node)) onClose()
    }
    window.addEventListener('resize', resized)
    document.addEventListener('scroll', scrolled, true)
    return () => {
      window.removeEventListener('resize', resized)
      document.removeEventListener('scroll', scrolled, true)
    }
  }, [surface])
}
