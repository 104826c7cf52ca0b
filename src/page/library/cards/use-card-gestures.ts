import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { isNoteTrack } from '#shared/show/records'
import { CLASS } from '../../marks'
import { isUnconfirmed } from '../../media/card-checks'
import { useUiPreferences } from '../../preferences/store'
import type { CardProps } from './card-state'

const plain = (event: MouseEvent) => event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey

/** Within this way and time it was a click: a hand in a hurry moves on while it presses. */
const HASTY_CLICK = { pixels: 16, milliseconds: 500 }

/** Whether a drag has moved nothing and ended where it began. */
function wasClick(start: DragEvent, end: DragEvent): boolean {
  const way = Math.hypot(end.clientX - start.clientX, end.clientY - start.clientY)
  const isShort = way < HASTY_CLICK.pixels && end.timeStamp - start.timeStamp < HASTY_CLICK.milliseconds
  return isShort && end.dataTransfer.dropEffect === 'none'
}

/** What clicks, double clicks, drags and keys do on a card, in the grid as in the list. */
export function useCardGestures({ track, actions, canReorder, canPrepare }: CardProps) {
  const { doubleClickPlay } = useUiPreferences()
  const [dragging, setDragging] = useState(false)
  // The click that ends a drag must not select; it comes before the next turn of the timers.
  const dragged = useRef(false)
  const start = useRef<DragEvent>(null)

  function canOpen(): boolean {
    if (track.kind === 'note') return true
    if (!doubleClickPlay) return false
    return isNoteTrack(track) || track.status === 'ready' || canPrepare || isUnconfirmed(track)
  }

  return {
    dragging,
    gestures: {
      draggable: canReorder,
      onClick(event: MouseEvent) {
        if (!dragged.current && event.detail < 2) actions.onSelect(track, event)
      },
      onDoubleClick(event: MouseEvent) {
        if (dragged.current || !plain(event) || !canOpen()) return
        event.preventDefault()
        actions.onPlay(track)
      },
      /** A key that the show has no use for presses the card, as it would a button. */
      onKeyDown(event: KeyboardEvent) {
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
        event.preventDefault()
        if (!event.repeat) actions.onSelect(track, event)
      },
      onDragStart(event: DragEvent) {
        dragged.current = true
        start.current = event
        setDragging(true)
        actions.onReorderStart(event, track)
      },
      onDragEnd(event: DragEvent) {
        setDragging(false)
        actions.onReorderEnd()
        if (start.current && wasClick(start.current, event)) actions.onSelect(track, event)
        setTimeout(() => {
          dragged.current = false
        })
      },
    },
  }
}

/** The marquee marks cards by hand, and each change of the classes wipes its mark. */
export function useSweptMark({ track, actions }: CardProps): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    element.current?.classList.toggle(CLASS.swept, actions.isSwept(track.id))
  })
  return element
}
