/*
 * Keeps one `Marquee` for the life of the component and joins it to React. Pointer and click
 * events go in through handlers, while the marquee reads layout, entries and selection back
 * through a ref to the latest inputs. A sweep is dropped without a result when the reset key
 * changes, the window loses focus, the page is hidden or the component unmounts.
 */
import {
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { LibraryDisplayEntry } from '../board/entries'
import type { LibraryView } from '../board/layout'
import type { LibraryProps } from '../props'
import { Marquee } from './marquee'

interface MarqueeInputs {
  surface: RefObject<HTMLElement | null>
  view: LibraryView
  entries: readonly LibraryDisplayEntry[]
  isList: boolean
  props: LibraryProps
  /** Another layout ends the sweep: its rectangle would mean other cards. */
  resetKey: string
}

/** Joins the marquee to the library's area. */
export function useMarquee(inputs: MarqueeInputs) {
  const { resetKey } = inputs
  const rectangle = useRef<HTMLDivElement>(null)
  const latest = useRef(inputs)
  // Has no dependency list, so it runs after every commit, ahead of the plain effects below; a
  // reset there already sees the new inputs.
  useLayoutEffect(() => {
    latest.current = inputs
  })
  // The initialiser runs for the first render only, so each callback must go through
  // `latest.current` when called; captured inputs would stay those of that render.
  const [marquee] = useState(
    () =>
      new Marquee({
        surface: () => latest.current.surface.current,
        viewport: () => latest.current.view.viewport.current,
        rectangle: () => rectangle.current,
        layout: () => latest.current.view.layout(),
        isList: () => latest.current.isList,
        cardAt(index) {
          const entry = latest.current.entries[index]
          // An empty cell gives undefined, which the marquee skips, so gaps under the rectangle
          // add nothing to the selection.
          return entry?.kind === 'track' ? entry.track.id : undefined
        },
        selectedIds: () => latest.current.props.selectedIds,
        select: (ids) => latest.current.props.onSelectMany(ids),
      }),
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the layout
  useEffect(() => marquee.reset(), [marquee, resetKey])
  useEffect(() => {
    const reset = () => marquee.reset()
    const hide = () => document.visibilityState === 'hidden' && reset()
    window.addEventListener('blur', reset)
    document.addEventListener('visibilitychange', hide)
    return () => {
      window.removeEventListener('blur', reset)
      document.removeEventListener('visibilitychange', hide)
      reset()
    }
  }, [marquee])

  const [parts] = useState(() => ({
    queueFrame: () => marquee.queueFrame(),
    isSwept: (id: string) => marquee.isSwept(id),
    handlers: {
      onPointerDown: (event: PointerEvent) => marquee.press(event),
      onPointerMove: (event: PointerEvent) => marquee.move(event),
      onPointerUp: (event: PointerEvent) => marquee.release(event),
      onPointerCancel: (event: PointerEvent) => marquee.cancel(event),
      // Releasing the capture at the end of a sweep also leads here. By then the gesture is gone,
      // so `cancel` returns early and the note to swallow the coming click survives.
      onLostPointerCapture: (event: PointerEvent) => marquee.cancel(event),
      // Works in the capture phase, so a click that merely ends a sweep is stopped before it
      // reaches a card's own handler.
      onClickCapture(event: MouseEvent) {
        if (!marquee.swallows(event)) return
        event.preventDefault()
        event.stopPropagation()
      },
    },
  }))
  return {
    ...parts,
    rectangle,
    // A getter, because a sweep starts without a render; a plain value would stay as it was at the
    // last one.
    get dragging() {
      return marquee.dragging
    },
  }
}
