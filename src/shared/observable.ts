import type { Stop } from '#shared/scope'

/** A value that can be read and followed. */
export interface Observable<T> {
  get(): T
  subscribe(changed: () => void): Stop
}

/** An observable with its owner's end: setting the same value again tells nobody. */
export function observable<T>(initial: T): Observable<T> & { set(value: T): void } {
  const listeners = new Set<() => void>()
  let current = initial
  return {
    get: () => current,
    subscribe(changed) {
      const listener = () => changed()
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    set(value) {
      if (Object.is(value, current)) return
      current = value
      for (const listener of [...listeners]) listener()
    },
  }
}
