import { useSyncExternalStore } from 'react'
import type { CueDocument, DocumentState } from './document'

/** One value of the text that is edited; the component is drawn again when it is another one. */
export function useCue<Value extends string | number | boolean>(
  cue: CueDocument,
  select: (state: DocumentState) => Value,
): Value {
  return useSyncExternalStore(cue.state.subscribe, () => select(cue.state.get()))
}
