/*
 * Turns the browser's drag events over the library into a live drop hint and, at the drop, into a
 * reorder or a move to a slot. `start` puts the carried ids into a ref, by which `over` and `drop`
 * tell a drag of these cards from a foreign one; the hint is state, so a change redraws. Both work
 * out the target afresh from their own event, so a drop never relies on the last hint drawn. `end`
 * clears everything, after a drop as well as after a drag that was given up.
 */
import { type DragEvent, useRef, useState } from 'react'
import type { Placement } from '#shared/show/cells/list-order'
import type { Track } from '#shared/show/records'
import { ATTRIBUTE, byClass, CLASS } from '../../marks'
import type { LibraryProps } from '../props'
import { setCompactTrackPreview } from './drag-image'
import { TRACK_DRAG, TRACKS_DRAG } from './drag-types'

const CARD = `${byClass(CLASS.card)}, ${byClass(CLASS.row)}`

/** Where a drop would land now. */
type DropTarget = { readonly id: string; readonly placement: Placement } | { readonly slot: number } | null

interface CardDrag {
  props: LibraryProps
  isList: boolean
  /** Cards keep their cells, so that an empty one can be meant. */
  fixed: boolean
  /** The slot that an element stands for, also inside a stretch of empty rows. */
  slotAt: (element: Element, x: number, y: number) => number | null
}

const isFileDrag = (event: DragEvent) => event.dataTransfer.types.includes('Files')

const same = (a: DropTarget, b: DropTarget) => JSON.stringify(a) === JSON.stringify(b)

/**
 * Cards are arranged by dragging them onto others or onto gaps. Files from the system get the same hints; their
 * drop goes on to the window, which imports them.
 */
export function useCardDrag({ props, isList, fixed, slotAt }: CardDrag) {
  const { showLocked, visible, selectedIds, activeProject, onReorder, onMoveToSlot } = props
  const [draggedId, setDraggedId] = useState<string | null>(null)
  const [hint, setHint] = useState<DropTarget>(null)
  /** In the order in which they are shown. */
  const dragged = useRef<readonly string[] | null>(null)
  // Dragover keeps firing while the pointer rests. Handing back the old object for an equal target
  // lets React skip the redraw.
  const show = (next: DropTarget) => setHint((last) => (same(last, next) ? last : next))

  function targetOf({ target, clientX, clientY }: DragEvent): DropTarget {
    const element = target as Element
    const card = element.closest(CARD)
    const id = card?.getAttribute(ATTRIBUTE.trackId)
    if (card && id) {
      // A carried card is no target for its own drag. With null, `over` leaves the event's default
      // in place, and the browser then refuses a drop here.
      if (dragged.current?.includes(id)) return null
      const { left, top, width, height } = card.getBoundingClientRect()
      // The middle itself counts as after: in a row with top 100 and height 44, a pointer at 121
      // means before and one at 122 means after.
      const before = isList ? clientY < top + height / 2 : clientX < left + width / 2
      return { id, placement: before ? 'before' : 'after' }
    }
    const slot = slotAt(element, clientX, clientY)
    return slot === null ? null : { slot }
  }

  function start(event: DragEvent, track: Track): void {
    event.stopPropagation()
    const selected = new Set(selectedIds)
    // A card outside the selection travels alone. Otherwise the order comes from `visible`: with
    // a, b, c shown and c, a selected, the ids are a, c. Selected tracks that are not in `visible`
    // stay behind.
    const together = selected.has(track.id)
      ? visible.filter(({ id }) => selected.has(id)).map(({ id }) => id)
      : []
    const ids = together.length > 1 ? together : [track.id]
    dragged.current = ids
    setDraggedId(track.id)
    const { dataTransfer } = event
    // Must permit both effects that `over` chooses between, or the browser would refuse the drop.
    dataTransfer.effectAllowed = 'copyMove'
    dataTransfer.setData(TRACK_DRAG, track.id)
    dataTransfer.setData(TRACKS_DRAG, JSON.stringify({ projectId: activeProject?.id, trackIds: ids }))
    dataTransfer.setData('text/plain', track.id)
    setCompactTrackPreview(dataTransfer, track, ids.length)
  }

  function end(): void {
    dragged.current = null
    setDraggedId(null)
    setHint(null)
  }

  function over(event: DragEvent): void {
    const files = isFileDrag(event)
    if (showLocked || !(files || dragged.current)) return
    const target = targetOf(event)
    show(target)
    if (!target) return
    // The event goes on: the window counts where files come and go.
    event.preventDefault()
    event.dataTransfer.dropEffect = files || event.ctrlKey || event.metaKey ? 'copy' : 'move'
  }

  function drop(event: DragEvent): void {
    const ids = dragged.current
    const target = targetOf(event)
    setHint(null)
    if (isFileDrag(event) || !ids || showLocked || !target) return
    event.preventDefault()
    event.stopPropagation()
    const copy = event.ctrlKey || event.metaKey
    // Clears the ref and the hint before the callbacks run; `ids` and `target` are locals and
    // outlast it.
    end()
    if ('id' in target) onReorder?.(ids, target.id, target.placement, copy)
    else if (fixed && !isList) onMoveToSlot?.(ids, target.slot, copy)
    else {
      // Without fixed cells a slot means the end of the list. The anchor must not be carried
      // itself: dragging c out of a, b, c lands after b. If every visible card is carried, nothing
      // happens.
      const last = visible.findLast(({ id }) => !ids.includes(id))
      if (last) onReorder?.(ids, last.id, 'after', copy)
    }
  }

  return {
    draggedId,
    dropCard: hint && 'id' in hint ? hint : null,
    dropSlot: hint && 'slot' in hint ? hint.slot : null,
    start,
    end,
    handlers: {
      onDragEnter: over,
      onDragOver: over,
      onDrop: drop,
      onDragLeave(event: DragEvent) {
        // Dragleave also fires on the way from one child to another, so the hint goes only when
        // the entered element lies outside. Null counts as outside.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setHint(null)
      },
    },
  }
}
