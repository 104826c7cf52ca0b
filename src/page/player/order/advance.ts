import { nextSequentialItem } from '#shared/show/cells/list-order'
import { isEmptyRange } from '#shared/show/cue-range'
import { navigationAudioQueue } from '#shared/show/order/order'
import { sequenceContains, sequentialAudioQueue } from '#shared/show/order/sequences'
import { standbyAfter } from '#shared/show/order/standby'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { PlaybackLease } from '../../audio/capacity'
import type { OutputBus } from '../../audio/decks/deck'
import { sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { AdvanceOps, StartOutcome } from '../core/ops'
import type { EndedCard, PlaybackList, ScheduledRun } from '../core/state'
import { standAt } from '../starting/playback-lists'
import { checkAgain } from '../starting/start-check'
import { nextOfRun } from './scheduled-run'
import { createWhoPlays, isLeading } from './who-plays'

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

  const { roleOf, othersPlay, songPlays, leadingCard } = createWhoPlays(core)

  /** The show goes on with the next card, where a marker or a group has begun it, instead of starting it once more. */
  function leadOver(bus: OutputBus, id: string): void {
    const list = memory.playbackLists.get(id)
    const project = list && library.project(list.projectId)
    if (!project) return
    const run = runAt(id)
    const coming = run ? nextOfRun(core, run, id, new Set()) : findNext(bus, id, list, new Set())
    const order = navigationAudioQueue(project, list.navigationScope.categoryId)
    const onBus = order.filter((track) => ops.desiredOutputBus(track) === bus)
    const next = coming ?? onBus[onBus.findIndex((track) => track.id === id) + 1]
    const deck = next && engine.decks.get(next.id)
    if (!next || deck?.outputBus !== bus || !sounds(deck) || deck.stopRequest) return
    // A song has its own place already.
    if (list.role === 'standby' && isLeading(roleOf(next.id))) return
    standAt(core, next.id, { ...list, categoryId: next.categoryId })
    if (run && coming) store.set({ scheduledRun: { ...run, currentId: next.id } })
  }

  /** The operator has marked it: nothing follows. */
  function endsHere(bus: OutputBus, id: string): boolean {
    const { stopAfterPlayingIds, monitorPrimaryId } = store.get()
    if (!stopAfterPlayingIds.includes(id)) return false
    store.set({ stopAfterPlayingIds: stopAfterPlayingIds.filter((other) => other !== id) })
    if (runAt(id)) ops.cancelScheduledRun()
    if (monitorPrimaryId === id) store.set({ monitorPrimaryId: null })
    memory.bus[bus].over = null
    return true
  }

  function jumpToStandby(bus: OutputBus, finished: AudioTrack, list: PlaybackList): boolean {
    const project = library.project(list.projectId)!
    const next = standbyAfter(project, finished, ops.canPlay)
    if (!next || ops.desiredOutputBus(next) !== bus) return false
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
    const view = list.sequenceCategoryId
    if (!project || !list.goesOn || !sequenceContains(project, finishedId, view)) return undefined
    // As the list stands now, which names the next card to the operator: he may have moved some since the start.
    return nextSequentialItem(
      sequentialAudioQueue(project, view),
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
      if (list.role === 'song') moveSelection(finishedId, next.id)
    },
    play: (next, admission) => ops.playCue(next, { kind: 'sequence', list, admission }),
    end() {},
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

  /** What follows a card that is over, or the song that it has outlasted. */
  async function follow(ended: EndedCard, hasFailed = false): Promise<void> {
    // The leading computer says what follows.
    if (core.following.on.get()) return
    const bus = ops.deckOutputBus(ended.id)
    const here = memory.bus[bus]
    const role = roleOf(ended.id)
    if (isLeading(role)) {
      leadOver(bus, ended.id)
      here.over = songPlays(bus, ended.id) ? null : ended
    }
    if (endsHere(bus, ended.id) || role === 'marker') return
    const run = runAt(ended.id)
    if (othersPlay(bus, ended.id)) {
      if (run) ops.cancelScheduledRun()
      return
    }
    if (bus === 'monitor') store.set({ monitorPrimaryId: null })
    if (!here.over) return
    const { id, jumps } = here.over
    const list = memory.playbackLists.get(id)
    const finished = library.track(id)
    const project = list && library.project(list.projectId)
    if (!list || !finished || !isAudioTrack(finished) || !project?.tracks.includes(finished)) return
    if (!run && jumps && jumpToStandby(bus, finished, list)) return
    if (!run && !sequenceContains(project, id, list.sequenceCategoryId)) return
    const succession = run ? runOf(run) : sequenceOf(bus, list)
    await (hasFailed ? passOver(bus, finished, succession) : goOn(bus, id, succession))
  }

  return {
    cardAfterEnd(playedId) {
      const bus = ops.deckOutputBus(playedId)
      const id = leadingCard(bus, playedId)
      const list = memory.playbackLists.get(id ?? '')
      const track = library.track(id)
      const project = list && library.project(list.projectId)
      if (!id || !list || !project || !track || !isAudioTrack(track)) return undefined
      const run = runAt(id)
      if (run) return nextOfRun(core, run, id, new Set()) ?? null
      const standby = songPlays(bus, id) ? null : standbyAfter(project, track, ops.canPlay)
      const mayFollow = standby && !guards.start(standby, 'request', 'sequence')
      if (mayFollow && ops.desiredOutputBus(standby) === bus) return standby
      if (!sequenceContains(project, id, list.sequenceCategoryId)) return undefined
      return findNext(bus, id, list, new Set()) ?? null
    },

    advanceAfterFailure: (id) => follow({ id, jumps: false }, true),

    advanceSequential(id, generation) {
      ops.retainSelectedProgress(id, ops.deckOutputBus(id))
      return follow({ id, jumps: memory.manualEnds.get(id) !== generation })
    },
  }
}
