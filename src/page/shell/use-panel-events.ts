import { useInsertionEffect, useRef, useState } from 'react'

// biome-ignore lint/suspicious/noExplicitAny: only `any` accepts handlers of every kind
type Events = Record<string, (...args: any[]) => unknown>

/**
 * Handlers whose identity never changes, so that memoised panels are not drawn again for them; each
 * calls the latest function under its name. The names are those of the first drawing.
 */
export function usePanelEvents<T extends Events>(events: T): T {
  const latest = useRef(events)
  useInsertionEffect(() => {
    latest.current = events
  })
  const [stable] = useState(
    () =>
      Object.fromEntries(
        Object.keys(events).map((name) => [name, (...args: unknown[]) => latest.current[name]!(...args)]),
      ) as T,
  )
  return stable
}
