import { useSyncExternalStore } from 'react'
import type { Observable } from '#shared/observable'

/** The value as it is now; the component is drawn again with each change. */
export function useObservable<Value>({ subscribe, get }: Observable<Value>): Value {
  return useSyncExternalStore(subscribe, get)
}
