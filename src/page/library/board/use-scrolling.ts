import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { isAudioTrack } from '#shared/show/records'
import { ATTRIBUTE } from '../../marks'
import type { LibraryProps } from '../props'
import { displayTrackIndex, type LibraryDisplayEntry } from './entries'
import type { ContentBox, LibraryView } from './layout'
import { LIST_INSET, listScrollForIndex } from './list-geometry'
import { playbackFollowScroll } from './scroll-geometry'

/** Views whose scroll position is remembered. */
const REMEMBERED_SCOPES = 128

interface Scrolling {
  view: LibraryView
  props: LibraryProps
  entries: readonly LibraryDisplayEntry[]
  isList: boolean
  pitch: number
  scopeKey: string
  /** A drag, a marquee or the card menu: the view must not move under the operator's hand. */
  busy: () => boolean
}

interface Position {
  readonly top: number
  readonly left: number
}

/** The element of a card that was scrolled to. What only stands for a card out of view can't have the focus. */
export function drawnCard(view: LibraryView, id: string): HTMLElement | null {
  flushSync(() => view.refresh())
  const card = `[${ATTRIBUTE.trackId}="${CSS.escape(id)}"]`
  return view.viewport.current?.querySelector<HTMLElement>(card) ?? null
}

/**
 * Keeps the right card in view and never fights the operator: each view has its own scroll position, a card that
 * begins to play is followed once, and a card that is asked for comes to the middle.
 */
export function useScrolling(scrolling: Scrolling): { remember: () => void } {
  const remember = useScrollMemory(scrolling)
  const reveals = useReveal(scrolling)
  useFollowedPlayback(scrolling, reveals)
  useFollowedSelection(scrolling)
  return { remember }
}

function useScrollMemory({ view, props, entries, scopeKey }: Scrolling): () => void {
  const { categoryActivationSerial = 0, search, primarySelectedId } = props
  const showId = props.activeProject?.id
  const memory = useRef(new Map<string, Position>())
  const last = useRef({ scopeKey: '', serial: categoryActivationSerial, search, showId })
  const drawn = useRef(entries)

  function remember(): void {
    const viewport = view.viewport.current
    if (!viewport) return
    memory.current.set(scopeKey, { top: viewport.scrollTop, left: viewport.scrollLeft })
    const [oldest] = memory.current.keys()
    if (memory.current.size > REMEMBERED_SCOPES && oldest !== undefined) memory.current.delete(oldest)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another view or another choice of one moves it
  useLayoutEffect(() => {
    const viewport = view.viewport.current
    if (!viewport) return
    const sameSearch = search.trim() !== '' && search === last.current.search
    if (sameSearch && showId !== last.current.showId) {
      // Choosing a card that was found opens its show. The card stays under the pointer, though that show may sort
      // what was found in its own way.
      const places = [drawn.current, entries].map((list) => displayTrackIndex(list, primarySelectedId ?? ''))
      const [before, now] = places.map((index) => (index < 0 ? undefined : view.layout()?.boxOf(index)))
      if (before && now) viewport.scrollTop += now.top - before.top
    } else if (last.current.scopeKey !== scopeKey) {
      const { top, left } = memory.current.get(scopeKey) ?? { top: 0, left: 0 }
      viewport.scrollTop = top
      viewport.scrollLeft = left
    } else if (last.current.serial !== categoryActivationSerial && search.trim() === '') {
      viewport.scrollTop = 0
    }
    last.current = { scopeKey, serial: categoryActivationSerial, search, showId }
    remember()
    view.refresh()
  }, [scopeKey, categoryActivationSerial, search])
  useLayoutEffect(() => {
    drawn.current = entries
  }, [entries])

  return remember
}

/** Brings the card that the transport asks for to the middle, and gives it the focus. */
function useReveal({ view, props, entries, pitch, isList }: Scrolling): RefObject<number> {
  const { revealTrack } = props
  const handled = useRef(revealTrack?.request ?? 0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: tried again whenever other cards are shown
  useEffect(() => {
    const viewport = view.viewport.current
    if (!revealTrack || revealTrack.request === handled.current || !viewport) return
    const index = displayTrackIndex(entries, revealTrack.id)
    const box = index < 0 ? undefined : view.layout()?.boxOf(index)
    if (!box) return
    handled.current = revealTrack.request
    viewport.scrollTop = (box.top + box.bottom - viewport.clientHeight) / 2
    scrollSideways(viewport, box)
    view.refresh()
    const frame = requestAnimationFrame(() => drawnCard(view, revealTrack.id)?.focus({ preventScroll: true }))
    return () => cancelAnimationFrame(frame)
  }, [revealTrack, entries, pitch, isList])

  return handled
}

/** Scrolls once to a card that begins to play, or that "next" chose and could not start. */
function useFollowedPlayback(
  { view, props, entries, pitch, isList, busy }: Scrolling,
  reveals: RefObject<number>,
): void {
  const {
    playingIds,
    primaryPlayingId,
    primarySelectedId,
    navigationFailureReveal: failure,
    revealTrack,
  } = props
  const followed = useRef<string | null>(null)
  const seenFailure = useRef(failure?.request)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list, or another size of it, may hold the card
  useEffect(() => {
    const isNewFailure = failure != null && failure.request !== seenFailure.current
    seenFailure.current = failure?.request
    if (primaryPlayingId === null) followed.current = null
    const plays =
      primaryPlayingId !== null &&
      playingIds.includes(primaryPlayingId) &&
      primaryPlayingId !== followed.current
    const failed = isNewFailure && failure.id === primarySelectedId
    const target = plays ? primaryPlayingId : failed ? failure.id : null
    const viewport = view.viewport.current
    if (target === null || !viewport || viewport.clientHeight < 1) return
    // A card that starts while the operator is busy is not scrolled to later.
    if (plays) followed.current = target
    const revealWaits = revealTrack !== null && revealTrack.request !== reveals.current
    if (busy() || revealWaits) return
    const index = displayTrackIndex(entries, target)
    const entry = entries[index]
    const box = view.layout()?.boxOf(index)
    if (entry?.kind !== 'track' || !isAudioTrack(entry.track) || !box) return
    const { scrollTop, clientHeight } = viewport
    // A board that fits stays where it is, whatever lies over it.
    const end = viewport.scrollHeight - view.room.current
    const top = playbackFollowScroll(box.top, box.bottom - box.top, scrollTop, clientHeight, end)
    if (Math.abs(top - scrollTop) < 0.5) return
    viewport.scrollTop = top
    view.refresh()
  }, [playingIds, primaryPlayingId, primarySelectedId, failure, revealTrack, entries, pitch, isList])
}

/** The list of a computer that follows another one keeps the other one's selection in view. */
function useFollowedSelection({ view, props, entries, pitch, isList, busy }: Scrolling): void {
  const { followSelection = false, primarySelectedId, activeProject, activeCategoryId } = props
  const followed = useRef('')

  useEffect(() => {
    const viewport = view.viewport.current
    if (!followSelection || !isList || primarySelectedId === null) {
      followed.current = ''
      return
    }
    const key = JSON.stringify([activeProject?.id, activeCategoryId, primarySelectedId])
    const index = displayTrackIndex(entries, primarySelectedId)
    if (key === followed.current || index < 0 || !viewport?.clientHeight || busy()) return
    followed.current = key
    viewport.scrollTop = scrollToRow(viewport, index, pitch)
    view.refresh()
  }, [
    view,
    followSelection,
    isList,
    primarySelectedId,
    activeProject?.id,
    activeCategoryId,
    entries,
    pitch,
    busy,
  ])
}

/** A board of many columns can be wider than its view: it moves just as far as it takes. */
export function scrollSideways(viewport: HTMLElement, { left, right }: ContentBox): void {
  const { scrollLeft, clientWidth } = viewport
  if (left < scrollLeft) viewport.scrollLeft = left
  else if (right > scrollLeft + clientWidth) viewport.scrollLeft = right - clientWidth
}

export const scrollToRow = ({ scrollTop, clientHeight }: HTMLElement, index: number, pitch: number) =>
  listScrollForIndex(index, scrollTop, clientHeight, pitch, {
    offset: LIST_INSET,
    inset: LIST_INSET,
    gap: 4,
  })
