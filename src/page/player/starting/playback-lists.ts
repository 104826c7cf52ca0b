import { playbackSequenceCategory } from '#shared/show/order/sequences'
import { type AudioTrack, isAudioTrack, type ShowView } from '#shared/show/records'
import { BUSES, type PlayerCore } from '../core/core'
import type { PlaybackList } from '../core/state'
import { letIdleDecksGo } from '../decks/idle-decks'
import { isLeading } from '../order/who-plays'
import type { StartRequest } from './start-request'

/** Where a card comes from that the operator starts by hand. */
export function startList(
  { library, ops }: PlayerCore,
  track: AudioTrack,
  scope = ops.captureNavigationScope(track),
  pinned?: ShowView,
): PlaybackList {
  const owner = library.projectOf(track.id)!
  return {
    projectId: owner.id,
    categoryId: track.categoryId,
    sequenceCategoryId: playbackSequenceCategory(owner, scope.categoryId, track, pinned),
    goesOn: true,
    role: 'song',
    navigationScope: scope,
  }
}

/** Writes down where a starting card comes from: its end goes on from there. */
export function recordPlaybackList(core: PlayerCore, start: StartRequest, track: AudioTrack): void {
  const { memory } = core
  const { id, bus, kind, role, goesOn } = start
  if (isLeading(role)) memory.bus[bus].over = null
  const before = memory.playbackLists.get(id)
  if (kind === 'resume' && before) return
  const goneOn = start.restart ? undefined : before
  // Null is an answer too: the view of all music.
  const pinned = start.view === undefined ? goneOn?.sequenceCategoryId : start.view
  const standbySource = start.standbySource ?? goneOn?.standbySource
  memory.playbackLists.set(id, {
    ...startList(core, track, start.scope, pinned),
    goesOn,
    role,
    standbySource,
  })
}

/** The show goes on from a card that sounds already, begun by a marker or another computer. */
export function standAt(core: PlayerCore, id: string, list: PlaybackList): void {
  const { store, memory, engine, ops } = core
  const bus = ops.deckOutputBus(id)
  memory.playbackLists.set(id, list)
  memory.bus[bus].over = null
  if (list.role === 'song') ops.commitShowNavigation(id, list.navigationScope, bus)
  if (bus === 'monitor') store.set({ monitorPrimaryId: id })
  else if (store.get().playingId !== id) ops.turnPrimary(id, engine.decks.get(id)?.position ?? 0)
}

/** Idle decks and the lists of cards that are over are let go as the show moves on. */
export function tidyAfterCards(core: PlayerCore): void {
  const { store, memory, engine } = core
  const tidy = () => {
    const { selection, playingId } = store.get()
    letIdleDecksGo(core, selection.primaryId)
    const places = BUSES.flatMap((bus) => [memory.bus[bus].anchor?.trackId, memory.bus[bus].over?.id])
    for (const id of memory.playbackLists.keys()) {
      if (!engine.decks.has(id) && id !== playingId && !places.includes(id)) memory.playbackLists.delete(id)
    }
  }
  store.watch((state) => state.playingIds, tidy)
  store.watch((state) => state.selection.primaryId, tidy)
}

/** The cards that will probably start next are checked before anybody asks for them. */
export function checkAhead({ store, library, ops }: PlayerCore): void {
  const look = () => {
    const { playingIds, restore } = store.get()
    if (restore !== 'done') return
    const next = new Set<string>()
    for (const id of playingIds) {
      const track = library.track(id)
      if (!track || !isAudioTrack(track)) continue
      for (const link of track.waveformMarkerLinks ?? []) next.add(link.targetId)
      const following = ops.cardAfterEnd(id)
      if (following) next.add(following.id)
    }
    const waiting = [...next].filter((id) => ops.isRestoredResourcePending(id))
    if (waiting.length > 0) void ops.prepareRestoredTracks(waiting)
  }
  store.watch((state) => state.playingIds, look)
  store.watch((state) => state.projects, look)
}
