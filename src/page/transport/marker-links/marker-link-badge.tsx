import { memo, type SyntheticEvent, useEffect, useState } from 'react'
import { formatPlaybackTime } from '#shared/text/time'
import './marker-link-badge.css'
import { Icon } from '../../controls/icon'
import { MARK, marked } from '../../marks'
import type { MarkerLinkSource } from '../../player/commands/display'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { MarkerLinkPopover, type Point, type UnlinkMarker } from './marker-link-popover'

interface MarkerLinkBadgeProps {
  sources?: readonly MarkerLinkSource[] | undefined
  onUnlink?: UnlinkMarker | undefined
}

const NAMED_SOURCES = 5

function nameOf(sources: readonly MarkerLinkSource[]): string {
  const named = sources
    .slice(0, NAMED_SOURCES)
    .map(({ sourceTitle, time }) => `${sourceTitle} ${formatPlaybackTime(time, true)}`)
  const parts = [t('标记关联来源'), named.join('；')]
  if (sources.length > NAMED_SOURCES) parts.push(`${sources.length}`)
  return parts.join(' · ')
}

/** Nothing that happens on the badge may select, drag or play the card beneath it. */
const keepFromCard = (event: SyntheticEvent) => {
  event.preventDefault()
  event.stopPropagation()
}

/** On a card that markers of other cards start: says so, and shows which ones. */
export const MarkerLinkBadge = memo(function MarkerLinkBadge({
  sources = [],
  onUnlink,
}: MarkerLinkBadgeProps) {
  useUiPreferences()
  const [anchor, setAnchor] = useState<Point | null>(null)
  const linked = sources.length > 0
  useEffect(() => {
    if (!linked) setAnchor(null)
  }, [linked])
  if (!linked) return null

  const open = (badge: Element) => {
    const { left, bottom } = badge.getBoundingClientRect()
    setAnchor({ x: left, y: bottom })
  }
  const name = nameOf(sources)
  return (
    <>
      <button
        type="button"
        className="marker-link-badge"
        aria-label={name}
        title={name}
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        {...marked(MARK.keyExempt)}
        onPointerDown={keepFromCard}
        onMouseDown={keepFromCard}
        onDoubleClick={keepFromCard}
        onClick={(event) => {
          keepFromCard(event)
          open(event.currentTarget)
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' && event.key !== ' ') return
          keepFromCard(event)
          open(event.currentTarget)
        }}
      >
        <Icon name="link" />
      </button>
      {anchor && (
        <MarkerLinkPopover
          anchor={anchor}
          entries={sources.map(({ sourceId, sourceTitle, time }) => ({ sourceId, time, title: sourceTitle }))}
          onUnlink={onUnlink}
          onClose={() => setAnchor(null)}
        />
      )}
    </>
  )
})
