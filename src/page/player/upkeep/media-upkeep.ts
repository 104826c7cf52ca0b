import { mediaIdOfAddress } from '#shared/media/address'
import { disposeDeck } from '../../audio/decks/disposal'
import { isBusy } from '../../audio/decks/questions'
import { mediaOf } from '../../media/card-media'
import { createMediaCollectionScheduler } from '../../media/media-collection-scheduler'
import type { PlayerCore } from '../core/core'
import type { UpkeepOps } from '../core/ops'

/** Lets decks of deleted cards go, and tells the desktop side which stored media are still needed. */
export function createMediaCollection(
  core: PlayerCore,
): Pick<UpkeepOps, 'requestMediaCollection' | 'collectMedia'> {
  const { store, memory, library, guards, pins, engine, desktop, scope, ops } = core
  if (!desktop) return { requestMediaCollection() {}, async collectMedia() {} }

  function mayCollect(): boolean {
    const sounds = [...engine.decks.values()].some(isBusy)
    const saved = store.get().restore === 'done' && memory.librarySaved && !ops.savePending()
    return saved && !guards.busy() && !sounds
  }

  function forgetDeletedCards(): void {
    for (const [id, deck] of engine.decks) {
      if (library.track(id) || isBusy(deck) || deck.isFadingOut) continue
      disposeDeck(deck)
      engine.decks.delete(id)
    }
    for (const record of [memory.pausedPlayback, memory.resumePositions, memory.playbackLists]) {
      for (const id of record.keys()) if (!library.track(id) && !engine.decks.has(id)) record.delete(id)
    }
  }

  /** Every file that a card, a deck, a paused card or another subject may still want. */
  function neededMedia(): string[] {
    const shows = [...store.get().projects, ...ops.persistedSnapshot().projects]
    const decks = [...engine.decks.values()]
    const played = [...decks, ...memory.pausedPlayback.values()]
    const needed = [
      ...shows.flatMap((project) => mediaOf(project.tracks)),
      ...mediaOf(decks.map((deck) => deck.assetTrack)),
      ...played.flatMap(({ sourceUrl }) => mediaIdOfAddress(sourceUrl) ?? []),
      ...[...pins].flatMap((pinned) => pinned()),
    ]
    return [...new Set(needed)]
  }

  async function collectMedia(): Promise<void> {
    // Media that are being brought in belong to no card yet.
    if (!guards.busy()) await desktop!.ombrixDesktop.garbageCollectMedia(neededMedia())
  }

  const scheduler = createMediaCollectionScheduler(core.env, async () => {
    if (!mayCollect()) return
    forgetDeletedCards()
    await collectMedia()
  })
  scope.add(() => scheduler.dispose())
  return { requestMediaCollection: scheduler.request, collectMedia }
}
