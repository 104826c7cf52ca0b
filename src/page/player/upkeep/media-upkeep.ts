import { isMediaId } from '#shared/identifiers'
import { mediaIdOfAddress } from '#shared/media/address'
import type { Track } from '#shared/show/records'
import { disposeDeck } from '../../audio/decks/disposal'
import { createMediaCollectionScheduler } from '../../media/media-collection-scheduler'
import { isBusyDeck, type PlayerCore } from '../core/core'
import type { UpkeepOps } from '../core/ops'

/** Lets decks of deleted cards go, and tells the desktop side which stored media are still needed. */
export function createMediaCollection(core: PlayerCore): Pick<UpkeepOps, 'requestMediaCollection'> {
  const { store, memory, library, guards, engine, desktop, scope, ops } = core
  if (!desktop) return { requestMediaCollection() {} }

  function mayCollect(): boolean {
    const sounds = [...engine.decks.values()].some(isBusyDeck)
    const saved = store.get().restore === 'done' && memory.librarySaved && !ops.savePending()
    return saved && !guards.busy() && !sounds
  }

  function forgetDeletedCards(): void {
    for (const [id, deck] of engine.decks) {
      if (library.track(id) || isBusyDeck(deck) || deck.isFadingOut) continue
      disposeDeck(deck)
      engine.decks.delete(id)
    }
    for (const record of [memory.pausedPlayback, memory.resumePositions, memory.playbackLists]) {
      for (const id of record.keys()) if (!library.track(id) && !engine.decks.has(id)) record.delete(id)
    }
  }

  /** Every file that a card, a copied card, a deck or a paused card may still want. */
  function neededMedia(): string[] {
    const { projects, clipboard } = store.get()
    const needed = new Set<string | null | undefined>()
    const keep = (track: Track) => needed.add(track.mediaId).add(track.originalMediaId)
    for (const project of [...projects, ...ops.persistedSnapshot().projects]) project.tracks.forEach(keep)
    clipboard?.tracks.forEach(keep)
    for (const deck of engine.decks.values()) {
      keep(deck.assetTrack)
      needed.add(mediaIdOfAddress(deck.sourceUrl))
    }
    for (const paused of memory.pausedPlayback.values()) needed.add(mediaIdOfAddress(paused.sourceUrl))
    return [...needed].filter(isMediaId)
  }

  const scheduler = createMediaCollectionScheduler(core.env, async () => {
    if (!mayCollect()) return
    forgetDeletedCards()
    await desktop.ombrixDesktop.garbageCollectMedia(neededMedia())
  })
  scope.add(() => scheduler.dispose())
  return { requestMediaCollection: scheduler.request }
}
