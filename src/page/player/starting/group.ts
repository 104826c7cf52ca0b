import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'
import { PLAYBACK_LIMIT, PLAYBACK_LIMIT_MESSAGE, type PlaybackLease } from '../../audio/capacity'
import type { OutputBus } from '../../audio/decks/deck'
import { BUSES, type PlayerCore } from '../core/core'
import type { GroupOps } from '../core/ops'
import { type AskedFor, startTogether } from './group-start'
import { monitorUnknown } from './routes'
import { awaitCheck, refuseUnready } from './start-check'

/** The cards of a group that go to one bus. */
interface BusPart {
  readonly bus: OutputBus
  readonly tracks: readonly AudioTrack[]
}

/** Starts several cards at once: one reservation for all, and one notice for all that failed. */
export function createGroup(core: PlayerCore): GroupOps {
  const { store, memory, library, guards, moments, derived, ops } = core

  /** Refused without a word, such as a card that is being deleted: the others start without it. */
  function staysBehind(track: AudioTrack): boolean {
    const refusal = guards.start(track, 'request', 'operator')
    return refusal !== null && refusal.message === undefined
  }

  const latestAudio = (tracks: readonly Track[]) =>
    [...new Set(tracks.map((track) => track.id))]
      .map((id) => library.track(id))
      .filter((track): track is AudioTrack => !!track && isAudioTrack(track))

  /** Of solo cards only one can sound on a bus: the one that the operator means. */
  function partFor(bus: OutputBus, members: readonly AudioTrack[]): BusPart {
    const tracks = members.filter((track) => ops.desiredOutputBus(track) === bus)
    if (!tracks.every((track) => track.solo)) return { bus, tracks }
    const { primaryId } = store.get().selection
    const meant = tracks.find((track) => track.id === primaryId) ?? tracks[0]
    return { bus, tracks: meant ? [meant] : [] }
  }

  /** False: the start was overtaken during the media checks, or the cards are no longer what was asked for. */
  async function checkParts(parts: readonly BusPart[], lease: PlaybackLease): Promise<boolean> {
    const tracks = parts.flatMap((part) => part.tracks)
    const waiting = tracks.filter((track) => ops.isRestoredResourcePending(track.id))
    if (waiting.length === 0) return true
    const { main } = memory.bus
    main.commandGeneration += 1
    const { commandGeneration } = main
    const { projectSwitchGeneration } = memory
    const ids = waiting.map((track) => track.id)
    const ours = await awaitCheck(core, ids, () => ops.prepareRestoredTracks(ids))
    const overtaken =
      !ours ||
      main.commandGeneration !== commandGeneration ||
      memory.projectSwitchGeneration !== projectSwitchGeneration ||
      tracks.some((track) => !lease.isCurrent(track.id) || guards.start(track, 'waiting', 'operator')) ||
      guards.commands()
    if (overtaken) return false
    const latest = latestAudio(tracks)
    if (latest.length < tracks.length) return false
    const unchanged = latest.every(
      (track, at) =>
        track.solo === tracks[at]!.solo &&
        parts.some((part) => part.bus === ops.desiredOutputBus(track) && part.tracks.includes(tracks[at]!)),
    )
    if (!unchanged) ops.notify('播放设置已变化，请重新点击播放。')
    return unchanged
  }

  async function startPart(
    { bus, tracks }: BusPart,
    lease: PlaybackLease,
    asked: AskedFor,
  ): Promise<unknown> {
    if (tracks.length === 1) return ops.playCue(tracks[0]!, { admission: lease })
    if (bus === 'main') return startTogether(core, latestAudio(tracks), lease, asked)
    await Promise.all(tracks.map((track) => ops.playCue(track, { kind: 'layer', admission: lease })))
    const primary = tracks.find((track) => track.id === asked.selection.primaryId) ?? tracks[0]
    if (!primary || !core.engine.decks.get(primary.id)?.playRequested) return
    store.set({ monitorPrimaryId: primary.id })
    if (store.get().selection.primaryId === primary.id) ops.setTransportMonitorId(primary.id)
    const scope = memory.playbackLists.get(primary.id)?.navigationScope
    ops.commitShowNavigation(primary.id, scope ?? ops.captureNavigationScope(primary), bus)
  }

  return {
    async playTrackGroup({ tracks = derived.readSelection().tracks, admission } = {}) {
      const asked = store.get()
      const members = latestAudio(tracks).filter((track) => !staysBehind(track))
      if (members.length > PLAYBACK_LIMIT) return ops.notify(PLAYBACK_LIMIT_MESSAGE)
      if (monitorUnknown(core, members)) return

      const parts = BUSES.map((bus) => partFor(bus, members)).filter(
        ({ bus, tracks: [first, second] }) => first && (second || !refuseUnready(core, first, bus)),
      )
      if (parts.length === 0) return
      const exclusive = parts.filter(({ tracks }) => tracks.length === 1 && tracks[0]!.solo)
      const lease =
        admission ??
        ops.reservePlaybackStart(
          parts.flatMap((part) => part.tracks),
          exclusive.map((part) => part.bus),
        )
      if (!lease) return
      const cards = parts.flatMap(({ bus, tracks }) => tracks.map(({ id }) => ({ id, bus })))
      moments.tell('command', { kind: 'group', by: 'operator', cards })
      try {
        if (!(await checkParts(parts, lease))) return
        await Promise.all(parts.map((part) => startPart(part, lease, asked)))
      } finally {
        if (!admission) lease.release()
      }
    },
  }
}
