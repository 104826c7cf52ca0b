import { patched } from '#shared/values'

/**
 * What the parts of a page share. A change draws every part anew, and each writes only what differs: a reply in
 * which the clock moved touches the clock.
 */
export interface Store<View> {
  readonly view: View
  set(patch: Partial<View>): void
  /** Registers a part's drawing; it runs at once, and after each change. */
  draw(paint: () => void): void
}

export function createStore<View extends object>(initial: View): Store<View> {
  const painters: (() => void)[] = []
  let view = initial
  return {
    get view() {
      return view
    },
    set(patch) {
      const next = patched(view, patch)
      if (next === view) return
      view = next
      for (const paint of painters) paint()
    },
    draw(paint) {
      painters.push(paint)
      paint()
    },
  }
}
