import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type GridDirection, gridNavigationItemIndex } from '#shared/show/cells/list-order'
import { isAudioTrack, type Track } from '#shared/show/records'
import { SCROLL_LIBRARY, SELECT_ADJACENT } from '../../keyboard/commands'
import { isPlaybackFocusHandoff, playbackTargetForEvent } from '../../keyboard/playback-focus'
import {
  asElement,
  focusPlaybackSurface,
  hasBlockingPlaybackDialog,
  isCapturingShortcut,
  isPlaybackSettingsBackground,
  isTextEntryTarget,
} from '../../keyboard/playback-surface'
import { ATTRIBUTE, byMark, MARK } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import type { LibraryDisplayEntry } from '../board/entries'
import type { ContentBox, LibraryView } from '../board/layout'
import {
  fullyWithinLibraryViewport,
  intersectsLibraryViewport,
  libraryWheelScrollTop,
  viewportSelectionFallback,
} from '../board/scroll-geometry'
import { drawnCard, scrollSideways, scrollToRow } from '../board/use-scrolling'
import type { LibraryProps } from '../props'

const DIRECTIONS: Readonly<Record<string, GridDirection>> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
}

const SETTINGS = byMark(MARK.playbackSettings)
const LAYER = '[role="dialog"], .backdrop'
/** What moves or types with the arrow keys itself. */
const OWNS_ARROWS = [
  'input, textarea, select, [contenteditable], [role="slider"], [role="listbox"]',
  byMark(MARK.keyExempt),
].join(', ')

interface Navigation {
  view: LibraryView
  props: LibraryProps
  entries: readonly LibraryDisplayEntry[]
  isList: boolean
  pitch: number
}

/** The arrow keys and the controllers, which choose the next card and leave the operator where it is. */
export function useNavigation({ view, props, entries, isList, pitch }: Navigation): void {
  const { visible, selectedIds, primarySelectedId, onSelect } = props
  const { skipTextCues } = useUiPreferences()
  const anchor = useKeyboardAnchor(props)
  useLetGo(selectedIds)

  /** Chooses the next card; `returnTo` keeps the focus when the function menu lies open over the window. */
  function selectDirection(
    direction: GridDirection,
    focused: string | null,
    returnTo: HTMLElement | null,
  ): boolean {
    const viewport = view.viewport.current
    const layout = view.layout()
    const cells = entries.map((entry) => (entry.kind === 'track' ? entry.track : null))
    const from = focused ?? anchor.current ?? primarySelectedId ?? selectedIds[0]
    const current = cells.findIndex((card) => card !== null && card.id === from)
    const seen = viewport && layout ? cardsInView(cells, layout, viewport, isList) : null
    const fallback =
      seen && viewportSelectionFallback(current, seen.partly, (at) => isMusic(cells[at]), seen.fully)
    const accepts = skipTextCues ? isAudioTrack : undefined
    const next = fallback ?? gridNavigationItemIndex(cells, current, layout?.columns ?? 1, direction, accepts)
    const card = cells[next]
    if (!card || !viewport) return false

    anchor.current = card.id
    if (isList) viewport.scrollTop = scrollToRow(viewport, next, pitch)
    else if (layout) scrollIntoView(viewport, layout.boxOf(next))
    view.refresh()
    onSelect(card, 'replace')
    // At once: the next key may come before the next frame, and belongs to this card already.
    const stays = returnTo?.isConnected && !hasBlockingPlaybackDialog(document)
    const element = stays ? returnTo : drawnCard(view, card.id)
    element?.focus({ preventScroll: true })
    return true
  }

  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    const direction = DIRECTIONS[event.key]
    if (!direction || visible.length === 0 || event.isComposing || event.keyCode === 229) return
    if (event.defaultPrevented && !isPlaybackFocusHandoff(event)) return
    if (event.ctrlKey || event.metaKey || event.altKey) return
    const target = asElement(playbackTargetForEvent(event, document))
    const context = contextOf(target)
    if (!context) return
    const focused = target?.closest(`[${ATTRIBUTE.trackId}]`)?.getAttribute(ATTRIBUTE.trackId) ?? null
    if (!selectDirection(direction, focused, context.returnTo)) return
    event.preventDefault()
    event.stopPropagation()
  })

  const selectAdjacent = useEffectEvent((event: Event) => {
    const context = contextOf(document.activeElement)
    const { detail } = event as CustomEvent<unknown>
    if (context && (detail === 'left' || detail === 'right')) selectDirection(detail, null, context.returnTo)
  })

  const scroll = useEffectEvent((event: Event) => {
    const viewport = view.viewport.current
    if (!viewport || !contextOf(document.activeElement)) return
    const { scrollTop, clientHeight, scrollHeight } = viewport
    const { detail } = event as CustomEvent<unknown>
    const next = libraryWheelScrollTop(detail, scrollTop, clientHeight, scrollHeight)
    if (next === scrollTop) return
    viewport.scrollTop = next
    view.refresh()
  })

  useEffect(() => {
    const listeners: [string, (event: never) => void][] = [
      ['keydown', (event: KeyboardEvent) => pressKey(event)],
      [SELECT_ADJACENT, (event: Event) => selectAdjacent(event)],
      [SCROLL_LIBRARY, (event: Event) => scroll(event)],
    ]
    for (const [type, listen] of listeners) window.addEventListener(type, listen as EventListener)
    return () => {
      for (const [type, listen] of listeners) window.removeEventListener(type, listen as EventListener)
    }
  }, [])
}

/** The card that the arrows start from: it follows the selection, and goes ahead of it while keys come fast. */
function useKeyboardAnchor(props: LibraryProps): RefObject<string | null> {
  const { visible, selectedIds, primarySelectedId } = props
  const anchor = useRef<string | null>(null)
  useLayoutEffect(() => {
    const shown = new Set(visible.map(({ id }) => id))
    const wanted = [primarySelectedId, ...selectedIds]
    anchor.current = wanted.find((id) => id !== null && shown.has(id)) ?? null
  }, [visible, selectedIds, primarySelectedId])
  return anchor
}

/** Else the card that was chosen last would have the next key, though a sequence or a phone has moved the selection on. */
function useLetGo(selectedIds: readonly string[]): void {
  const before = useRef(selectedIds)
  useLayoutEffect(() => {
    const focused = document.activeElement
    const id = focused?.getAttribute(ATTRIBUTE.trackId)
    const isLeft = id != null && before.current.includes(id) && !selectedIds.includes(id)
    before.current = selectedIds
    if (focused && isLeft) focusPlaybackSurface(focused, document)
  }, [selectedIds])
}

const isMusic = (card: Track | null | undefined) => card != null && isAudioTrack(card)

/** Whether keys and controllers may move the selection now, and who keeps the focus meanwhile. */
function contextOf(target: Element | null): { returnTo: HTMLElement | null } | null {
  const behindSettings = isPlaybackSettingsBackground(target, document)
  if (hasBlockingPlaybackDialog(document) || isCapturingShortcut(document)) return null
  if (!behindSettings && document.querySelector(LAYER)) return null
  if (isTextEntryTarget(target) || target?.closest(OWNS_ARROWS)) return null
  return { returnTo: behindSettings ? document.querySelector<HTMLElement>(SETTINGS) : null }
}

function cardsInView(
  cells: readonly (Track | null)[],
  layout: NonNullable<ReturnType<LibraryView['layout']>>,
  { scrollTop, scrollLeft, clientHeight, clientWidth }: HTMLElement,
  isList: boolean,
): { partly: number[]; fully: number[] } {
  const partly: number[] = []
  const fully: number[] = []
  const inset = isList ? undefined : 0
  const { start, end } = layout.between(scrollTop, scrollTop + clientHeight)
  for (let at = start; at < end; at += 1) {
    if (!cells[at]) continue
    const { left, top, right, bottom } = layout.boxOf(at)
    if (!intersectsLibraryViewport(top, bottom, scrollTop, clientHeight)) continue
    if (!intersectsLibraryViewport(left, right, scrollLeft, clientWidth)) continue
    partly.push(at)
    const whole =
      fullyWithinLibraryViewport(top, bottom, scrollTop, clientHeight, inset) &&
      (isList || fullyWithinLibraryViewport(left, right, scrollLeft, clientWidth, 0))
    if (whole) fully.push(at)
  }
  return { partly, fully }
}

/** Just as far as it takes. */
function scrollIntoView(viewport: HTMLElement, box: ContentBox): void {
  const { scrollTop, clientHeight } = viewport
  if (box.top < scrollTop) viewport.scrollTop = box.top
  else if (box.bottom > scrollTop + clientHeight) viewport.scrollTop = box.bottom - clientHeight
  scrollSideways(viewport, box)
}
