import { trimIdleDecks } from '../../audio/decks/disposal'
import type { PlayerCore } from '../core/core'

/** Lets idle decks go. One that was silenced just now no longer reports it: its card is taken off the list here. */
export function letIdleDecksGo({ store, memory, engine, ops }: PlayerCore, keepId: string | null): void {
  trimIdleDecks(engine.decks, memory.resumePositions, keepId)
  for (const id of store.get().playingIds) if (!engine.decks.has(id)) ops.removePlaying(id)
}
