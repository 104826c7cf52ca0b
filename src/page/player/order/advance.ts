import { nextSequentialItem } from '#shared/show/cells/list-order'
import { isEmptyRange } from '#shared/show/cue-range'
import { navigationAudioQueue } from '#shared/show/order/order'
import { sequenceContains, sequentialAudioQueue } from '#shared/show/order/sequences'
import { standbyAfter } from '#shared/show/order/standby'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { PlaybackLease } from '../../audio/capacity'
import type { OutputBus } from '../../audio/decks/deck'
import { isBusy, sounds } from '../../audio/decks/questions'
import { type PlayerCore, primaryOf } from '../core/core'
import type { AdvanceOps, StartOutcome } from '../core/ops'
import type { PlaybackList, ScheduledRun } from '../core/state'
import { standAt } from '../starting/playback-lists'
import { checkAgain } from '../starting/start-check'
import { nextOfRun } from './scheduled-run'

/** What may follow a card that has ended. */
interface Succession {
  /** The next card that can play, out of the library as it is at this moment. */
  next(finishedId: string, broken: ReadonlySet<string>): AudioTrack | undefined
  /** It takes the place of everything on its bus. */
  isExclusive(track: AudioTrack): boolean
  announce(finishedId: string, next: AudioTrack): void
  play(next: AudioTrack, admission: PlaybackLease): Promise<StartOutcome>
  /** Nothing follows. */
  end(): void
}

/** What follows when a card has reached its end by itself; the same on both buses, each for itself. */
export function createAdvance(core: PlayerCore): AdvanceOps {
  const { store, memory, library, guards, engine, derived, ops } = core

  /** Another card of the bus sounds or starts; what a marker started on top, or what fades to its stop, doesn't count. */
  function othersPlay(bus: OutputBus, finishedId: string): boolean {
    const checked = [...memory.inspections].some(([id, { marker }]) => {
      const track = library.track(id)
      return !marker && id !== finishedId && track && ops.desiredOutputBus(track) === bus
    })
    if (checked) return true
    return [...engine.decks].some(
      ([id, deck]) =>
        id !== finishedId &&
        deck.outputBus === bus &&
        !memory.playbackLists.get(id)?.markerInsertion &&
        !deck.stopRequest &&
        isBusy(deck),
    )
  }

  /** A marker of the card that ends now has begun with it, or both were started together: it plays on. */
  function soundsAlready(bus: OutputBus, id: string): boolean {
    const deck = engine.decks.get(id)
    return deck?.outputBus === bus && sounds(deck) && !deck.stopRequest
  }

  /** The show goes on with the next card, where that sounds already, instead of starting it once more. */
  function leadOver(bus: OutputBus, id: string): void {
    const list = memory.playbackLists.get(id)
    const project = list && library.project(list.projectId)
    if (!project) return
    const run = runAt(id)
    const coming = run ? nextOfRun(core, run, id, new Set()) : findNext(bus, id, list, new Set())
    const order = navigationAudioQueue(project, list.navigationScope.categoryId)
    const onBus = order.filter((track) => ops.desiredOutputBus(track) === bus)
    const next = coming ?? onBus[onBus.findIndex((track) => track.id === id) + 1]
    if (!next || !soundsAlready(bus, next.id)) return
    // The song under a jingle has its own place.
    if (list.backgroundStandby && !memory.playbackLists.get(next.id)?.markerInsertion) return
    standAt(core, next.id, { ...list, categoryId: next.categoryId })
    if (run && coming) store.set({ scheduledRun: { ...run, currentId: next.id } })
  }

  /** A jingle that was laid over the song of a sequence has no say in what follows, also when it outlasts the song. */
  function songUnder(bus: OutputBus, id: string): string {
    const { anchor, queue, handledEnds } = memory.bus[bus]
    const isBeside = memory.playbackLists.get(id)?.backgroundStandby === true
    if (!anchor || !isBeside || queue.length === 0) return id
    const { trackId } = anchor
    return handledEnds.has(trackId) || soundsAlready(bus, trackId) ? trackId : id
  }

  function markHandled(bus: OutputBus, id: string, generation: number): boolean {
    const { handledEnds } = memory.bus[bus]
    if (handledEnds.get(id) === generation) return false
    handledEnds.set(id, generation)
    leadOver(bus, id)
    return true
  }

  function endMarkedCard(bus: OutputBus, id: string, generation: number, leads: boolean): void {
    const { stopAfterPlayingIds } = store.get()
    store.set({ stopAfterPlayingIds: stopAfterPlayingIds.filter((other) => other !== id) })
    markHandled(bus, id, generation)
    if (runAt(id)) ops.cancelScheduledRun()
    if (!leads) return
    memory.bus[bus].queue = []
    if (store.get().monitorPrimaryId === id) store.set({ monitorPrimaryId: null })
  }

  function jumpToStandby(bus: OutputBus, finished: AudioTrack, generation: number, list: PlaybackList) {
    const project = library.project(list.projectId)!
    const endedByHand = memory.manualEnds.get(finished.id) === generation
    const next = endedByHand ? null : standbyAfter(project, finished, ops.canPlay)
    if (!next || ops.desiredOutputBus(next) !== bus) return false
    memory.bus[bus].queue = []
    const { id, categoryId } = finished
    const source = list.standbySource ?? { projectId: project.id, categoryId, trackId: id }
    void ops.playCue(next, { kind: 'standby', source })
    return true
  }

  /** The next card that can play, out of the library as it is at this moment. */
  function findNext(
    bus: OutputBus,
    finishedId: string,
    list: PlaybackList,
    broken: ReadonlySet<string>,
  ): AudioTrack | undefined {
    const project = library.project(list.projectId)
    if (!project || !sequenceContains(project, finishedId, list.sequenceCategoryId)) return undefined
    // As the list stands now, which names the next card to the operator: he may have moved some since the start.
    const runs = memory.bus[bus].queue.length > 0
    const candidates = runs ? sequentialAudioQueue(project, list.sequenceCategoryId) : []
    return nextSequentialItem(
      candidates,
      finishedId,
      (track) =>
        !broken.has(track.id) &&
        !guards.start(track, 'request', 'sequence') &&
        ops.desiredOutputBus(track) === bus &&
        ops.canPlay(track) &&
        // How long it is, its check may only find out.
        (ops.isRestoredResourcePending(track.id) || !isEmptyRange(track)),
    )
  }

  /** The selection goes along when it is exactly the finished card. */
  function moveSelection(fromId: string, toId: string): void {
    const { primaryId, ids } = store.get().selection
    if (primaryId !== fromId || ids.length !== 1 || ids[0] !== fromId) return
    if (!derived.visible().some((track) => track.id === toId)) return
    ops.setSelection(toId)
    memory.selectionAnchorId = toId
  }

  const sequenceOf = (bus: OutputBus, list: PlaybackList): Succession => ({
    next: (finishedId, broken) => findNext(bus, finishedId, list, broken),
    isExclusive: (track) => track.solo,
    announce(finishedId, next) {
      if (!list.backgroundStandby) moveSelection(finishedId, next.id)
    },
    play: (next, admission) => ops.playCue(next, { kind: 'sequence', list, admission }),
    end() {
      memory.bus[bus].queue = []
    },
  })

  const runOf = (run: ScheduledRun): Succession => {
    const { snapshot } = run
    const isCurrent = () => store.get().scheduledRun?.snapshot === snapshot
    const end = () => {
      if (isCurrent()) ops.cancelScheduledRun()
    }
    return {
      next: (finishedId, broken) => (isCurrent() ? nextOfRun(core, run, finishedId, broken) : undefined),
      isExclusive: () => true,
      announce: () => {},
      async play(next, admission) {
        store.set({ scheduledRun: { ...run, currentId: next.id } })
        const outcome = await ops.playCue(next, {
          kind: 'automatic',
          by: 'schedule',
          startAllowed: isCurrent,
          admission,
        })
        if (outcome === 'withdrawn') end()
        return outcome
      },
      end,
    }
  }

  /** The run of a plan that stands at this card. */
  const runAt = (id: string) => {
    const { scheduledRun } = store.get()
    return scheduledRun?.currentId === id ? scheduledRun : null
  }

  /** Cards whose file fails are passed over, each of them once. */
  async function goOn(
    bus: OutputBus,
    finishedId: string,
    succession: Succession,
    broken: ReadonlySet<string> = new Set(),
  ): Promise<void> {
    const here = memory.bus[bus]
    const { commandGeneration } = here
    const mayGoOn = () =>
      !guards.commands() && here.commandGeneration === commandGeneration && !othersPlay(bus, finishedId)
    let admission: PlaybackLease | null = null
    const admit = (track: AudioTrack) => {
      admission?.release()
      admission = ops.reservePlaybackStart([track], succession.isExclusive(track) ? [bus] : [])
      return admission
    }
    try {
      let next = succession.next(finishedId, broken)
      while (next && ops.isRestoredResourcePending(next.id)) {
        const { id } = next
        const lease = admit(next)
        if (!lease) return
        await ops.prepareRestoredTracks([id])
        if (!lease.isCurrent(id) || !mayGoOn()) return
        next = succession.next(finishedId, broken)
      }
      if (!next) return succession.end()
      succession.announce(finishedId, next)
      const lease = admit(next)
      if (!lease) return
      const outcome = await succession.play(next, lease)
      if (outcome === 'broken') await passOver(bus, next, succession, broken)
    } finally {
      ;(admission as PlaybackLease | null)?.release()
    }
  }

  /** The next round knows the card's true state: it is checked again meanwhile. */
  function passOver(
    bus: OutputBus,
    track: AudioTrack,
    succession: Succession,
    broken: ReadonlySet<string> = new Set(),
  ): Promise<void> {
    void checkAgain(core, track)
    return goOn(bus, track.id, succession, new Set(broken).add(track.id))
  }

  return {
    cardAfterEnd(playedId) {
      const bus = ops.deckOutputBus(playedId)
      const id = songUnder(bus, playedId)
      const list = memory.playbackLists.get(id)
      const track = library.track(id)
      const project = list && library.project(list.projectId)
      if (!list || !project || !track || !isAudioTrack(track)) return undefined
      const run = runAt(id)
      if (run) return nextOfRun(core, run, id, new Set()) ?? null
      const standby = othersPlay(bus, id) ? null : standbyAfter(project, track, ops.canPlay)
      const mayFollow = standby && !guards.start(standby, 'request', 'sequence')
      if (mayFollow && ops.desiredOutputBus(standby) === bus) return standby
      if (!sequenceContains(project, id, list.sequenceCategoryId)) return undefined
      return findNext(bus, id, list, new Set()) ?? null
    },

    async advanceAfterFailure(id, wasPrimary) {
      const bus = ops.deckOutputBus(id)
      const list = memory.playbackLists.get(id)
      const track = library.track(id)
      const project = list && library.project(list.projectId)
      if (!wasPrimary || !project || list.markerInsertion || !track || !isAudioTrack(track)) return
      if (othersPlay(bus, id)) return
      const run = runAt(id)
      if (run) await passOver(bus, track, runOf(run))
      else if (sequenceContains(project, id, list.sequenceCategoryId)) {
        await passOver(bus, track, sequenceOf(bus, list))
      }
    },

    async advanceSequential(endedId, generation, wasMainPrimary) {
      const bus = ops.deckOutputBus(endedId)
      ops.retainSelectedProgress(endedId, bus)
      const wasPrimary = bus === 'main' ? wasMainPrimary : primaryOf(store.get(), bus) === endedId
      // The show's song ends as such, also under a jingle that has the transport.
      const leads = wasPrimary || memory.bus[bus].anchor?.trackId === endedId
      if (store.get().stopAfterPlayingIds.includes(endedId)) {
        endMarkedCard(bus, endedId, generation, leads)
        return
      }
      if (memory.playbackLists.get(endedId)?.markerInsertion) return
      if (!leads || !markHandled(bus, endedId, generation)) return
      const run = runAt(endedId)
      if (othersPlay(bus, endedId)) {
        if (run) ops.cancelScheduledRun()
        return
      }
      if (run) return goOn(bus, endedId, runOf(run))
      if (bus === 'monitor') store.set({ monitorPrimaryId: null })
      const id = songUnder(bus, endedId)
      const list = memory.playbackLists.get(id)
      const finished = library.track(id)
      const project = list && library.project(list.projectId)
      if (!list || !finished || !isAudioTrack(finished) || !project?.tracks.includes(finished)) return
      if (jumpToStandby(bus, finished, memory.bus[bus].handledEnds.get(id)!, list)) return
      if (sequenceContains(project, id, list.sequenceCategoryId)) await goOn(bus, id, sequenceOf(bus, list))
    },
  }
}
