import { type AudioTrack, isAudioTrack, type Track } from '#shared/show/records'
import { cutText } from '#shared/text/cut'
import { PLAYBACK_LIMIT, PLAYBACK_LIMIT_MESSAGE, type PlaybackLease } from '../audio/capacity'
import type { Deck, OutputBus } from '../audio/decks/deck'
import { openEnvelope } from '../audio/decks/gain'
import { recordPlaybackDiagnostic } from '../shell/diagnostics'
import { BUSES, type PlayerCore } from './core'
import { abandonDeck, beginDeck, confirmDeck } from './deck-start'
import type { StartPhase } from './guards'
import type { GroupOps } from './ops'
import { startList } from './playback-lists'
import { openRoute } from './routes'
import type { PlayerState } from './state'

const START_LIMIT_MS = 8000
const NAMED_FAILURES = 3
const NAME_LENGTH = 48

/** The cards of a group that go to one bus. */
interface BusPart {
  readonly bus: OutputBus
  readonly tracks: readonly AudioTrack[]
}

/** The window when the operator asked for the start. */
type AskedFor = Pick<PlayerState, 'selection' | 'playingId'>

/** Starts several cards at once: one reservation for all, and one notice for all that failed. */
export function createGroup(core: PlayerCore): GroupOps {
  const { store, memory, library, guards, derived, ops } = core

  const latestAudio = (tracks: readonly Track[]) =>
    [...new Set(tracks.map((track) => track.id))]
      .map((id) => library.track(id))
      .filter((track): track is AudioTrack => !!track && isAudioTrack(track))

  /** Of solo cards only one can sound on a bus: the one that the operator means. */
  function partFor(bus: OutputBus, members: readonly AudioTrack[]): BusPart {
    const tracks = members.filter((track) => ops.desiredOutputBus(track) === bus)
    if (!tracks.every((track) => track.solo)) return { bus, tracks }
    const { primaryId } = store.get().selection
    return { bus, tracks: [tracks.find((track) => track.id === primaryId) ?? tracks[0]!].filter(Boolean) }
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
    await ops.prepareRestoredTracks(waiting.map((track) => track.id))
    const overtaken =
      main.commandGeneration !== commandGeneration ||
      memory.projectSwitchGeneration !== projectSwitchGeneration ||
      tracks.some((track) => !lease.isCurrent(track.id) || guards.start(track, 'waiting')) ||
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

  async function startPart({ bus, tracks }: BusPart, lease: PlaybackLease, asked: AskedFor): Promise<void> {
    if (tracks.length === 1) return ops.playCue(tracks[0]!, { admission: lease })
    if (bus === 'main') return startTogether(core, latestAudio(tracks), lease, asked)
    await Promise.all(tracks.map((track) => ops.playCue(track, { admission: lease, layered: true })))
    const primary = tracks.find((track) => track.id === asked.selection.primaryId) ?? tracks[0]
    if (!primary || !core.engine.decks.get(primary.id)?.playRequested) return
    store.set({ monitorPrimaryId: primary.id })
    const scope = memory.playbackLists.get(primary.id)?.navigationScope
    ops.commitShowNavigation(primary.id, scope ?? ops.captureNavigationScope(primary), bus)
  }

  return {
    async playTrackGroup({ tracks = derived.readSelection().tracks, admission } = {}) {
      if (guards.commands()) return
      recordPlaybackDiagnostic('transport.group-play-request', { reason: 'restart', source: 'selection' })
      const asked = store.get()
      const members = latestAudio(tracks)
      if (members.length > PLAYBACK_LIMIT) return ops.notify(PLAYBACK_LIMIT_MESSAGE)
      const unready = members.some((track) => track.monitorOutput) && !store.get().monitorSettingsReady
      if (unready) return ops.notify('监听设置尚未就绪，请打开设置检查监听输出后再播放。', 'error')

      const parts = BUSES.map((bus) => partFor(bus, members)).filter((part) => part.tracks.length > 0)
      if (parts.length === 0) return
      const exclusive = parts.filter(({ tracks }) => tracks.length === 1 && tracks[0]!.solo)
      const lease =
        admission ??
        ops.reservePlaybackStart(
          parts.flatMap((part) => part.tracks),
          exclusive.map((part) => part.bus),
        )
      if (!lease) return
      try {
        if (!(await checkParts(parts, lease))) return
        await Promise.all(parts.map((part) => startPart(part, lease, asked)))
      } finally {
        if (!admission) lease.release()
      }
    },
  }
}

interface Member {
  readonly track: AudioTrack
  readonly deck: Deck
  readonly generation: number
  started: boolean
}

/** Several cards of the main bus: every deck stands ready before the first one sounds. */
async function startTogether(
  core: PlayerCore,
  tracks: readonly AudioTrack[],
  lease: PlaybackLease,
  before: AskedFor,
): Promise<void> {
  const { env, store, memory, library, guards, engine, seeks, ops } = core
  const refusal = tracks.map((track) => guards.start(track, 'request')).find(Boolean)
  if (refusal) {
    if (refusal.message) ops.notify(refusal.message)
    return
  }
  if (tracks.some((track) => !track.src || track.status !== 'ready')) {
    return ops.notify('框选的音乐中有尚未 READY 的曲目，请检查后再同时播放')
  }

  const { main } = memory.bus
  main.queue = []
  main.handledEnds.clear()
  main.commandGeneration += 1
  const command = main.commandGeneration
  const members: Member[] = []
  const failed = new Map<string, string>()
  let leading: Member | null = null

  const owns = ({ track, deck, generation }: Member) =>
    !deck.disposed && deck.generation === generation && engine.decks.get(track.id) === deck

  function isCurrent(member: Member, phase: StartPhase): boolean {
    if (!owns(member)) return false
    const { track, deck } = member
    const latest = library.track(track.id)
    const wanted =
      latest?.src === deck.sourceUrl &&
      ops.desiredOutputBus(latest) === 'main' &&
      lease.isCurrent(track.id) &&
      !guards.start(latest, phase) &&
      deck.playRequested &&
      !deck.stopRequest
    if (!wanted) abandonDeck(deck)
    return wanted
  }

  function fail(track: AudioTrack, reason: string, error: unknown, member?: Member): void {
    if (member) {
      if (!owns(member)) return
      abandonDeck(member.deck)
      member.deck.audio.currentTime = track.cueIn
    }
    lease.release(track.id)
    failed.set(track.id, track.title)
    const errorName = error instanceof Error ? error.name : 'Error'
    recordPlaybackDiagnostic(
      'transport.group-member-failed',
      { trackId: track.id, reason, errorName, count: tracks.length },
      true,
    )
    focus()
  }

  /** Gives the transport to the card that the operator meant, and never takes it from a newer choice. */
  function focus(): void {
    if (main.commandGeneration !== command) return
    const asked = members.find((member) => member.track.id === before.selection.primaryId)
    if (asked && owns(asked) && asked.deck.pending) return
    const sounds = (member: Member | null | undefined) =>
      !!member?.started && owns(member) && !member.deck.audio.paused && !member.deck.audio.ended
    const next = [asked, leading, ...members].find(sounds)
    if (!next || next === leading) return
    const { selection, playingId } = store.get()
    const soundsElsewhere = (id: string | null) =>
      !!id && id !== next.track.id && ops.readPlaybackSession(id)?.sounding === true
    if (selection !== before.selection && soundsElsewhere(selection.primaryId)) return
    const taken = playingId !== before.playingId && playingId !== leading?.track.id
    if (taken && soundsElsewhere(playingId)) return
    leading = next
    const { id } = next.track
    const scope = memory.playbackLists.get(id)?.navigationScope ?? ops.captureNavigationScope(next.track)
    ops.commitShowNavigation(id, scope, 'main')
    if (selection.primaryId === id) ops.setTransportMonitorId(null)
    ops.turnPrimary(id, next.deck.audio.currentTime || 0)
  }

  for (const track of tracks) {
    if (!lease.isCurrent(track.id)) continue
    memory.playbackLists.set(track.id, startList(core, track))
    try {
      const deck = ops.ensureDeck(track, 'main')
      if (!deck) throw new Error('no deck')
      memory.pausedPlayback.delete(track.id)
      const position = seeks.get(track, 'main')
      const generation = beginDeck(core, deck, ops.scheduledTrack(track), { restart: true, position })
      members.push({ track, deck, generation, started: false })
    } catch (error) {
      fail(track, 'preparation', error)
    }
  }

  const anyWanted = () => members.filter((member) => isCurrent(member, 'waiting')).length > 0
  try {
    if (anyWanted()) await openRoute(core, 'main')!.connect(anyWanted)
  } catch (error) {
    for (const member of members) fail(member.track, 'output', error, member)
  }

  await Promise.all(
    members.map(async (member) => {
      const { track, deck } = member
      if (!isCurrent(member, 'waiting')) return
      let stopTimer = () => {}
      const tooLong = new Promise<never>((_, reject) => {
        const timeout = new DOMException('the media did not start', 'TimeoutError')
        stopTimer = env.timer(START_LIMIT_MS, () => reject(timeout))
      })
      try {
        openEnvelope(deck, ops.scheduledTrack(track))
        await Promise.race([deck.audio.play(), tooLong])
        if (!isCurrent(member, 'sounding')) return
        confirmDeck(core, deck, track)
        member.started = true
      } catch (error) {
        const timedOut = error instanceof DOMException && error.name === 'TimeoutError'
        fail(track, timedOut ? 'timeout' : 'decoder-rejected', error, member)
      } finally {
        stopTimer()
        lease.release(track.id)
        focus()
      }
    }),
  )

  if (failed.size === 0 || main.commandGeneration !== command) return
  const short = (title: string) => (title.length > NAME_LENGTH ? `${cutText(title, NAME_LENGTH)}…` : title)
  const names = [...failed.values()].slice(0, NAMED_FAILURES).map(short).join('、')
  ops.notify(`${failed.size} 首音乐未能开始播放（${names}）。请检查音频输出和素材状态后重试。`, 'error')
}
