/*
 * Gives each place in the sidebar its drag handlers and the hint for its row. Two kinds of drag
 * meet here: library cards, recognised by their data type, and places being reordered, remembered
 * in a ref from drag start to drop or drag end. Hovering only sets the hint and the cursor; the
 * drop calls the parent.
 */
import { type DragEvent, useRef, useState } from 'react'
import type { Placement } from '#shared/show/cells/list-order'
import { isRecord } from '#shared/values'
import { TRACKS_DRAG } from '../gestures/drag-types'
import type { PlaceDrop } from './place'
import type { SidebarProps } from './sidebar'

/** Drags of shows and categories; their values are for others to see, the sidebar remembers what it drags. */
const ORDER_DRAG = 'application/x-ombrix-order'

type PlaceKind = 'project' | 'category'

interface Hint {
  readonly kind: PlaceKind
  readonly id: string
  /** Cards are over the place; or a place of the same kind would come before or after it. */
  readonly at: 'cards' | Placement
}

interface DraggedTracks {
  readonly projectId: string
  readonly trackIds: readonly string[]
}

/**
 * Null means there is nothing usable: broken JSON, a wrong shape or no string ids. Of ['a', 7],
 * only 'a' is kept.
 */
function draggedTracks(event: DragEvent): DraggedTracks | null {
  try {
    const value: unknown = JSON.parse(event.dataTransfer.getData(TRACKS_DRAG))
    if (!isRecord(value) || typeof value.projectId !== 'string' || !Array.isArray(value.trackIds)) return null
    const trackIds = value.trackIds.filter((id): id is string => typeof id === 'string')
    return trackIds.length > 0 ? { projectId: value.projectId, trackIds } : null
  } catch {
    return null
  }
}

/**
 * For a row at top 100 with height 40, 119 gives 'before' and 120 gives 'after'.
 */
const halfOf = ({ currentTarget, clientY }: DragEvent): Placement => {
  const { top, height } = currentTarget.getBoundingClientRect()
  return clientY < top + height / 2 ? 'before' : 'after'
}

/** Places take cards of the library, and places of their own kind that change their order. */
export function useSidebarDrops(props: SidebarProps): (kind: PlaceKind, id: string) => PlaceDrop {
  const { activeProjectId, showLocked, onDropTracks } = props
  const dragged = useRef<{ kind: PlaceKind; id: string } | null>(null)
  const [hint, setHint] = useState<Hint | null>(null)
  // dragover fires again and again; returning the last object for an equal hint spares a render.
  const show = (next: Hint | null) =>
    setHint((last) =>
      last?.kind === next?.kind && last?.id === next?.id && last?.at === next?.at ? last : next,
    )
  // Only the types can be read while dragging; the data itself opens up on drop.
  const takesCards = (event: DragEvent) =>
    event.dataTransfer.types.includes(TRACKS_DRAG) && !showLocked && onDropTracks !== undefined

  return (kind, id) => {
    const reorder = kind === 'project' ? props.onReorderProject : props.onReorderCategory
    const here = hint?.kind === kind && hint.id === id ? hint.at : undefined

    function over(event: DragEvent) {
      const cards = takesCards(event)
      // Returning without preventDefault leaves the browser to refuse the drop.
      if (!cards && dragged.current?.kind !== kind) return
      if (!cards && dragged.current?.id === id) return show(null)
      event.preventDefault()
      event.stopPropagation()
      const copies = cards && (kind === 'project' || event.ctrlKey || event.metaKey)
      event.dataTransfer.dropEffect = copies ? 'copy' : 'move'
      show({ kind, id, at: cards ? 'cards' : halfOf(event) })
    }

    function drop(event: DragEvent) {
      const source = dragged.current
      dragged.current = null
      show(null)
      if (takesCards(event)) {
        event.preventDefault()
        event.stopPropagation()
        const cards = draggedTracks(event)
        if (!cards) return
        const target = kind === 'project' ? id : activeProjectId
        // Cards move only between categories of the same show, and only without Ctrl or Command.
        const copy = kind === 'project' || cards.projectId !== target || event.ctrlKey || event.metaKey
        onDropTracks?.(cards.projectId, cards.trackIds, target, kind === 'project' ? null : id, copy)
      } else if (source?.kind === kind && source.id !== id) {
        event.preventDefault()
        event.stopPropagation()
        reorder?.(source.id, id, halfOf(event))
      }
    }

    return {
      hint: here && (here === 'cards' ? 'drop-target' : `drop-${here}`),
      row: {
        onDragEnter: over,
        onDragOver: over,
        onDragLeave(event) {
          // Crossing onto a child also fires dragleave, so the hint goes only when the pointer
          // leaves the row.
          if (here && !event.currentTarget.contains(event.relatedTarget as Node | null)) show(null)
        },
        onDrop: drop,
      },
      grip:
        showLocked || !reorder
          ? undefined
          : {
              onDragStart(event) {
                event.stopPropagation()
                dragged.current = { kind, id }
                event.dataTransfer.effectAllowed = 'move'
                event.dataTransfer.setData(ORDER_DRAG, `${kind}:${id}`)
                event.dataTransfer.setData('text/plain', id)
              },
              // Also runs after a cancelled drag, when no drop clears the memory.
              onDragEnd() {
                dragged.current = null
                show(null)
              },
            },
    }
  }
}
