import { cueStart } from '#shared/show/cue-range'
import { isPlayable } from '#shared/show/order/standby'
import type { AudioTrack } from '#shared/show/records'
import { cutText } from '#shared/text/cut'
import type { PlaybackLease } from '../../audio/capacity'
import { playDecoder, StartTimeout } from '../../audio/decks/begin'
import type { Deck } from '../../audio/decks/deck'
import { sounds } from '../../audio/decks/questions'
import { decoderRested } from '../../audio/decks/rest'
import { recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import type { PlayerCore } from '../core/core'
import type { StartPhase } from '../core/guards'
import type { PlayerState } from '../core/state'
import { abandonDeck, beginDeck, cardNow, confirmDeck } from '../decks/deck-start'
import { startList } from './playback-lists'
import { openRoute } from './routes'

const NAMED_FAILURES = 3
const NAME_LENGTH = 48

/** The window when the operator asked for the start. */
export type AskedFor = Pick<PlayerState, 'selection' | 'playingId'>

interface Member {
  readonly track: AudioTrack
  readonly deck: Deck
  readonly generation: number
  started: boolean
}

/** Several cards of the main bus: every deck stands ready before the first one sounds. */
export async function startTogether(
  core: PlayerCore,
  tracks: readonly AudioTrack[],
  lease: PlaybackLease,
  asked: AskedFor,
): Promise<void> {
  const { guards, ops } = core
  const refusal = tracks.map((track) => guards.start(track, 'request', 'operator')).find(Boolean)
  if (refusal) {
    if (refusal.message) ops.notify(refusal.message)
    return
  }
  if (!tracks.every(isPlayable)) {
    return ops.notify('框选的音乐中有尚未 READY 的曲目，请检查后再同时播放')
  }
  const group = new GroupStart(core, lease, asked)
  for (const track of tracks) group.prepare(track)
  await group.connect()
  await group.play()
  group.report()
}

class GroupStart {
  readonly #core: PlayerCore
  readonly #lease: PlaybackLease
  readonly #asked: AskedFor
  readonly #command: number
  readonly #members: Member[] = []
  /** Card to title. */
  readonly #failed = new Map<string, string>()
  /** The member to which this group has given the transport. */
  #leading: Member | null = null

  constructor(core: PlayerCore, lease: PlaybackLease, asked: AskedFor) {
    this.#core = core
    this.#lease = lease
    this.#asked = asked
    const { main } = core.memory.bus
    main.over = null
    main.commandGeneration += 1
    this.#command = main.commandGeneration
  }

  prepare(track: AudioTrack): void {
    const { memory, seeks, ops } = this.#core
    if (!this.#lease.isCurrent(track.id)) return
    memory.playbackLists.set(track.id, { ...startList(this.#core, track), goesOn: false })
    try {
      const deck = ops.ensureDeck(track, 'main', 'operator')
      if (!deck) throw new Error('no deck')
      memory.pausedPlayback.delete(track.id)
      const position = seeks.get(track, 'main')
      const generation = beginDeck(this.#core, deck, ops.scheduledTrack(track), {
        command: this.#command,
        restart: true,
        position,
      })
      this.#members.push({ track, deck, generation, started: false })
    } catch (error) {
      this.#markFailed(track, 'preparation', error)
    }
  }

  /** Makes the output ready, once for all. */
  async connect(): Promise<void> {
    const anyWanted = () => this.#members.filter((member) => this.#isCurrent(member, 'waiting')).length > 0
    try {
      if (anyWanted()) await openRoute(this.#core, 'main')!.connect(anyWanted)
    } catch (error) {
      for (const member of this.#members) this.#fail(member, 'output', error)
    }
    await Promise.all(this.#members.map((member) => decoderRested(member.deck)))
  }

  async play(): Promise<void> {
    await Promise.all(this.#members.map((member) => this.#start(member)))
  }

  /** One notice for all that failed, unless the operator has gone on to something else. */
  report(): void {
    const { size } = this.#failed
    if (size === 0 || !this.#commands()) return
    const short = (title: string) => (title.length > NAME_LENGTH ? `${cutText(title, NAME_LENGTH)}…` : title)
    const names = [...this.#failed.values()].slice(0, NAMED_FAILURES).map(short).join('、')
    const message = `${size} 首音乐未能开始播放（${names}）。请检查音频输出和素材状态后重试。`
    this.#core.ops.notify(message, 'error')
  }

  async #start(member: Member): Promise<void> {
    const { track, deck } = member
    if (!this.#isCurrent(member, 'waiting')) return
    try {
      await playDecoder(deck, (own) => cardNow(this.#core, own, track))
      if (!this.#isCurrent(member, 'sounding')) return
      confirmDeck(this.#core, deck, track)
      member.started = true
    } catch (error) {
      this.#fail(member, error instanceof StartTimeout ? 'timeout' : 'decoder-rejected', error)
    } finally {
      this.#lease.release(track.id)
      this.#focus()
    }
  }

  /** No newer command of the main bus has taken over. */
  #commands(): boolean {
    return this.#core.memory.bus.main.commandGeneration === this.#command
  }

  #owns({ track, deck, generation }: Member): boolean {
    return !deck.disposed && deck.generation === generation && this.#core.engine.decks.get(track.id) === deck
  }

  /** A member that is no longer wanted is made idle. */
  #isCurrent(member: Member, phase: StartPhase): boolean {
    const { library, guards, ops } = this.#core
    if (!this.#owns(member)) return false
    const { track, deck } = member
    const latest = library.track(track.id)
    const wanted =
      latest?.src === deck.sourceUrl &&
      ops.desiredOutputBus(latest) === 'main' &&
      this.#lease.isCurrent(track.id) &&
      !guards.start(latest, phase, 'operator') &&
      deck.playRequested &&
      !deck.stopRequest
    if (!wanted) abandonDeck(deck)
    return wanted
  }

  #fail(member: Member, reason: string, error: unknown): void {
    if (!this.#owns(member)) return
    abandonDeck(member.deck)
    member.deck.moveTo(cueStart(member.track))
    this.#markFailed(member.track, reason, error)
  }

  #markFailed({ id, title }: AudioTrack, reason: string, error: unknown): void {
    this.#lease.release(id)
    this.#failed.set(id, title)
    const errorName = error instanceof Error ? error.name : 'Error'
    const fields = { trackId: id, reason, errorName, count: this.#members.length }
    recordPlaybackDiagnostic('transport.group-member-failed', fields, true)
    this.#focus()
  }

  /** Gives the transport to the card that the operator meant, and never takes it from a newer choice. */
  #focus(): void {
    const { store, memory, ops } = this.#core
    if (!this.#commands()) return
    const memberOf = ({ primaryId }: PlayerState['selection']) =>
      this.#members.find((member) => member.track.id === primaryId)
    const meant = memberOf(store.get().selection) ?? memberOf(this.#asked.selection)
    if (meant && this.#owns(meant) && meant.deck.pending) return
    const isHeard = (member: Member | null | undefined) =>
      !!member?.started && this.#owns(member) && sounds(member.deck)
    const next = [meant, this.#leading, ...this.#members].find(isHeard)
    if (!next || next === this.#leading) return

    const { selection, playingId } = store.get()
    const soundsElsewhere = (id: string | null) =>
      !!id && id !== next.track.id && ops.readPlaybackSession(id)?.sounding === true
    if (selection !== this.#asked.selection && soundsElsewhere(selection.primaryId)) return
    const taken = playingId !== this.#asked.playingId && playingId !== this.#leading?.track.id
    if (taken && soundsElsewhere(playingId)) return

    this.#leading = next
    const { id } = next.track
    const scope = memory.playbackLists.get(id)?.navigationScope ?? ops.captureNavigationScope(next.track)
    ops.commitShowNavigation(id, scope, 'main')
    if (selection.primaryId === id) ops.setTransportMonitorId(null)
    ops.turnPrimary(id, next.deck.position)
  }
}
