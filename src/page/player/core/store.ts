import type { Stop } from '#shared/scope'
import type { PageEnv } from '../../env'

/** How often views are told while the window is hidden and draws no frames. */
const HIDDEN_FRAME_MS = 50

export interface Store<State extends object> {
  get(): State
  /** Fields that already have the value change nothing. */
  set(patch: Partial<State>): void
  /** Joins several changes into one; must never span a wait. */
  batch<Result>(change: () => Result): Result
  /** Tells a view at the next frame, never from inside `set`: drawing must not delay a sound. */
  subscribe(view: () => void): Stop
  /** Runs at the end of the outermost batch, before anybody hears of it, and may change more. */
  repair(run: (before: State) => void): Stop
  /** Runs after the outermost batch when the selected value is another one. */
  watch<Value>(select: (state: State) => Value, changed: (value: Value, before: Value) => void): Stop
}

export function createStore<State extends object>(
  initial: State,
  env: Pick<PageEnv, 'frame' | 'timer' | 'visible' | 'onVisible'>,
): Store<State> & { dispose(): void } {
  let state = initial
  /** The state that everybody has heard of. */
  let told = initial
  let depth = 0
  const views = new Set<() => void>()
  const repairs = new Set<(before: State) => void>()
  const watchers = new Set<(before: State) => void>()
  let cancelFrame: Stop | null = null

  const tellViews = () => {
    cancelFrame = null
    for (const view of [...views]) view()
  }
  const scheduleViews = () => {
    if (cancelFrame || views.size === 0) return
    cancelFrame = env.visible() ? env.frame(tellViews) : env.timer(HIDDEN_FRAME_MS, tellViews)
  }
  // A frame that was asked for in time never comes once the window is hidden.
  const stopVisible = env.onVisible(() => {
    if (!cancelFrame) return
    cancelFrame()
    cancelFrame = null
    scheduleViews()
  })

  const settle = () => {
    for (let repaired: State | null = null; repaired !== state; ) {
      repaired = state
      for (const run of [...repairs]) run(told)
    }
  }

  const store: Store<State> = {
    get: () => state,
    set(patch) {
      const keys = Object.keys(patch) as (keyof State)[]
      if (keys.every((key) => Object.is(patch[key], state[key]))) return
      store.batch(() => {
        state = { ...state, ...patch }
      })
    },
    batch(change) {
      depth += 1
      try {
        const result = change()
        if (depth === 1 && state !== told) settle()
        return result
      } finally {
        depth -= 1
        if (depth === 0 && state !== told) {
          const before = told
          told = state
          scheduleViews()
          for (const tell of [...watchers]) tell(before)
        }
      }
    },
    subscribe(view) {
      views.add(view)
      return () => views.delete(view)
    },
    repair(run) {
      repairs.add(run)
      return () => repairs.delete(run)
    },
    watch(select, changed) {
      let last = select(state)
      const tell = () => {
        const value = select(state)
        if (Object.is(value, last)) return
        const previous = last
        last = value
        changed(value, previous)
      }
      watchers.add(tell)
      return () => watchers.delete(tell)
    },
  }
  return {
    ...store,
    dispose() {
      stopVisible()
      cancelFrame?.()
      views.clear()
      repairs.clear()
      watchers.clear()
    },
  }
}
