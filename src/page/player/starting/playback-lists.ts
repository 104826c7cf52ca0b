import {
  playbackSequenceCategory,
  sequenceContains,
  sequentialAudioQueue,
  sequentialInCategory,
} from '#shared/show/order/sequences'
import { type AudioTrack, isAudioTrack, type Project, type ShowView } from '#shared/show/records'
import type { OutputBus } from '../../audio/decks/deck'
import { sounds } from '../../audio/decks/questions'
import { BUSES, type PlayerCore, primaryOf } from '../core/core'
import type { PlaybackList } from '../core/state'
import { letIdleDecksGo } from '../decks/idle-decks'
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
    markerInsertion: false,
    backgroundStandby: false,
    navigationScope: scope,
  }
}

/** The cards of a view's sequence that belong to a bus; none while the view isn't played in order. */
export function sequenceOnBus(
  { ops }: Pick<PlayerCore, 'ops'>,
  project: Project,
  view: ShowView,
  bus: OutputBus,
): string[] {
  if (!sequentialInCategory(project, view)) return []
  const tracks = sequentialAudioQueue(project, view)
  return tracks.filter((track) => ops.desiredOutputBus(track) === bus).map((track) => track.id)
}

/** Writes down where a starting card comes from, and sets the sequence that its end goes on with. */
export function recordPlaybackList(core: PlayerCore, start: StartRequest, track: AudioTrack): void {
  const { memory, library } = core
  const { id, bus, kind } = start
  const before = memory.playbackLists.get(id)
  const goneOn = start.restart ? undefined : before
  // Null is an answer too: the view of all music.
  const pinned = start.view === undefined ? goneOn?.sequenceCategoryId : start.view
  const list = startList(core, track, start.scope, pinned)
  const owner = library.project(list.projectId)!
  if (!(kind === 'resume' && before)) {
    memory.playbackLists.set(id, {
      ...list,
      markerInsertion: kind === 'marker',
      backgroundStandby: start.background,
      standbySource: start.standbySource ?? goneOn?.standbySource,
    })
  }
  const here = memory.bus[bus]
  if (start.queue === 'as before' || here.commandGeneration !== start.command()) return
  here.handledEnds.clear()
  const view = list.sequenceCategoryId
  const continues = start.queue === 'its own' && sequenceContains(owner, id, view)
  if (continues) here.queue = sequenceOnBus(core, owner, view, bus)
  else if (start.exclusive || !sequencePlays(core, bus)) here.queue = []
}

/** The show goes on from a card that sounds already, begun by a marker or another computer. */
export function standAt(core: PlayerCore, id: string, list: PlaybackList): void {
  const { store, memory, engine, ops } = core
  const bus = ops.deckOutputBus(id)
  memory.playbackLists.set(id, list)
  if (!list.backgroundStandby) ops.commitShowNavigation(id, list.navigationScope, bus)
  if (bus === 'monitor') store.set({ monitorPrimaryId: id })
  else if (store.get().playingId !== id) ops.turnPrimary(id, engine.decks.get(id)?.position ?? 0)
}

/** What is laid on top of a running sequence doesn't end it. */
export function sequencePlays({ memory, engine }: PlayerCore, bus: OutputBus): boolean {
  return memory.bus[bus].queue.some((id) => {
    const deck = engine.decks.get(id)
    return deck !== undefined && sounds(deck) && !deck.stopRequest
  })
}

/** Idle decks and the lists of cards that are over are let go as the show moves on. */
export function tidyAfterCards(core: PlayerCore): void {
  const { store, memory, engine } = core
  const tidy = () => {
    const { selection, playingId } = store.get()
    letIdleDecksGo(core, selection.primaryId)
    const places = BUSES.map((bus) => memory.bus[bus].anchor?.trackId)
    for (const id of memory.playbackLists.keys()) {
      if (!engine.decks.has(id) && id !== playingId && !places.includes(id)) memory.playbackLists.delete(id)
    }
  }
  store.watch((state) => state.playingIds, tidy)
  store.watch((state) => state.selection.primaryId, tidy)
}

/** The cards that will probably start next are checked before anybody asks for them. */
export function checkAhead({ store, memory, library, ops }: PlayerCore): void {
  const look = () => {
    const { playingIds, restore, scheduledRun: run } = store.get()
    if (restore !== 'done') return
    const next = new Set<string>()
    const rows = BUSES.map((bus) => [memory.bus[bus].queue, primaryOf(store.get(), bus)] as const)
    for (const [queue, id] of [...rows, [run?.snapshot.trackIds ?? [], run?.currentId] as const]) {
      const at = queue.indexOf(id ?? '')
      if (at < 0) continue
      for (let step = 1; step <= Math.min(2, queue.length - 1); step++) {
        next.add(queue[(at + step) % queue.length]!)
      }
    }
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
