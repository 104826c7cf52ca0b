import { useSyncExternalStore } from 'react'
import type { Observable } from '#shared/observable'

/** The value as it is now, or a part of it; the component is drawn again when that is another one. */
export function useObservable<Value>(source: Observable<Value>): Value
export function useObservable<Value, Part>(source: Observable<Value>, select: (value: Value) => Part): Part
export function useObservable<Value>(
  { subscribe, get }: Observable<Value>,
  select?: (value: Value) => unknown,
) {
  return useSyncExternalStore(subscribe, select ? () => select(get()) : get)
}
