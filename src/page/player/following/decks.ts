import { cueStart } from '#shared/show/cue-range'
import { isPlayable } from '#shared/show/order/standby'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { playDecoder } from '../../audio/decks/begin'
import { type Deck, HAVE_FUTURE_DATA, type StopMode } from '../../audio/decks/deck'
import { joinEnvelope } from '../../audio/decks/envelope'
import { isBusy, sounds } from '../../audio/decks/questions'
import { decoderRested } from '../../audio/decks/rest'
import { attempt } from '../../audio/graph'
import type { PlayerCore } from '../core/core'
import { abandonDeck, beginDeck, cardNow, confirmDeck } from '../decks/deck-start'
import { commitPosition, seekSounding } from '../decks/moved-positions'
import { openRoute } from '../starting/routes'
import { stillWanted } from '../starting/start'

/** A sounding deck dips to silence before it moves. */
const DIP_SECONDS = 0.016
/** A decoder is put so far ahead of the host, and starts when the host comes by. */
const LEAST_AHEAD_MS = 20
/** Beyond what the last moves took: a busy computer needs its time for each. */
const SPARE = 1.5
const MOST_MOVES = 5
const LONGEST_MOVE_MS = 1000
const LOOK_MS = 2

/** A card as it stands on this computer. */
export interface FollowerCard {
  readonly position: number
  readonly playing: boolean
  /** A start is under way. */
  readonly pending: boolean
  /** Its position says nothing now: it moves, or waits for data. */
  readonly unsettled: boolean
  /** It waits there, as the operator's own pause would let it. */
  readonly held: boolean
  /** It fades to its stop. */
  readonly stops: boolean
}

/** A card that sounds elsewhere already. */
export interface JoinedRun {
  /** Where it is by now, or in so many milliseconds, in seconds of the file. */
  position(ahead?: number): number
  readonly fadeInUntil: number
  /** Asked after every wait. */
  wanted(): boolean
  failed(message: string): void
}

/** What follows the leading computer does by the cards' identifiers. Nothing of it waits. */
export interface FollowerDecks {
  /** Cards that sound, are about to, or are held. */
  active(): string[]
  get(id: string): FollowerCard | undefined
  /** It can be played here now. */
  ready(id: string): boolean
  /** Gives a start up that is under way. */
  cancelPending(id: string): void
  /** Pauses the card there. */
  hold(id: string, position: number): void
  /** Silences it at once. */
  rest(id: string, rewind: boolean): void
  /** Moves a sounding card that can't be started anew, such as one whose next file is still being made. */
  seek(id: string, position: number): void
  fade(id: string, mode: StopMode, seconds: number): void
  /** Starts it where it is elsewhere; a card that sounds goes there through a short silence. */
  start(id: string, run: JoinedRun): void
}

interface Others {
  /** Cards that give up their place among the five for a start. */
  replaced(): readonly string[]
  /** The card is heard. */
  started(track: AudioTrack): void
}

export function createFollowerDecks(core: PlayerCore, { replaced, started }: Others): FollowerDecks {
  const { env, store, memory, library, guards, engine, capacity, ops } = core

  const music = (id: string) => {
    const track = library.track(id)
    return track && isAudioTrack(track) ? track : undefined
  }

  function silence(id: string, position: number | null): void {
    capacity.cancel([id])
    const deck = engine.decks.get(id)
    if (deck) {
      if (isBusy(deck) || deck.stopRequest) abandonDeck(deck)
      deck.markerPlayback?.beforeSeek()
      if (position !== null) deck.moveTo(position)
      memory.resumePositions.set(id, deck.position)
    }
    ops.removePlaying(id)
  }

  /**
   * Ends when the decoder waits where the host is at this moment: moving it takes its time, now more, now less. It is on its
   * way already, to where the host was when the start began.
   */
  async function meet(deck: Deck, run: JoinedRun, wanted: () => boolean): Promise<void> {
    const wait = (ms: number) => new Promise<void>((resolve) => env.timer(ms, resolve))
    /** Milliseconds that the present move still takes. */
    const arrival = async () => {
      const begun = env.now()
      const { audio } = deck
      const moves = () => !audio.error && (audio.seeking || audio.readyState < HAVE_FUTURE_DATA)
      while (moves() && wanted() && env.now() < begun + LONGEST_MOVE_MS) await wait(LOOK_MS)
      return env.now() - begun
    }
    // Most of its time goes into the data, which the next ones find there. One that interrupts it takes as long again.
    await arrival()
    let ahead = LEAST_AHEAD_MS
    for (let moves = 0; moves < MOST_MOVES && wanted(); moves++) {
      deck.moveTo(run.position(ahead))
      const took = await arrival()
      if (took <= ahead) return wait(ahead - took)
      ahead = Math.max(ahead, SPARE * took)
    }
  }

  async function join(track: AudioTrack, run: JoinedRun): Promise<void> {
    const { id } = track
    const route = openRoute(core, 'main')!
    const lease = capacity.reserve([{ id, outputBus: 'main' }], [], replaced())
    if (!lease) return
    let deck: Deck | null = null
    let generation = 0
    try {
      deck = ops.ensureDeck(track, 'main', 'sync')
      if (!deck) return
      memory.pausedPlayback.delete(id)
      generation = beginDeck(core, deck, ops.scheduledTrack(track), {
        command: memory.bus.main.commandGeneration,
        restart: false,
        position: run.position(),
      })
      const isWanted = () => lease.isCurrent(id) && run.wanted()
      const wanted = stillWanted(core, { id, bus: 'main', wanted: isWanted }, deck, generation)
      await route.connect(() => wanted('waiting'))
      await decoderRested(deck)
      await meet(deck, run, () => wanted('waiting'))
      if (!wanted('waiting')) return
      await playDecoder(
        deck,
        (own) => cardNow(core, own, track),
        (own, card) => joinEnvelope(own, card, run.fadeInUntil),
      )
      if (!wanted('sounding')) return
      const joined = deck
      store.batch(() => {
        confirmDeck(core, joined, track)
        started(track)
      })
    } catch (error) {
      if (!deck || deck.disposed || deck.generation !== generation) return
      const message = `同步播放失败：${error instanceof Error ? error.message : String(error)}`
      ops.failPlayback(track, deck, message)
      run.failed(message)
    } finally {
      lease.release(id)
    }
  }

  return {
    active() {
      const busy = [...engine.decks].filter(([, deck]) => isBusy(deck)).map(([id]) => id)
      return [...new Set([...busy, ...memory.pausedPlayback.keys()])]
    },

    get(id) {
      const deck = engine.decks.get(id)
      const paused = memory.pausedPlayback.get(id)
      if (!deck) {
        if (!paused) return undefined
        const { position } = paused
        return { position, playing: false, pending: false, unsettled: false, held: true, stops: false }
      }
      return {
        position: deck.position,
        playing: sounds(deck),
        pending: deck.pending,
        unsettled: deck.seekTransition !== undefined || deck.audio.seeking || deck.waiting,
        held: paused !== undefined,
        stops: deck.stopRequest !== undefined,
      }
    },

    ready(id) {
      const track = music(id)
      return !!track && isPlayable(track) && !guards.start(track, 'request', 'sync')
    },

    cancelPending(id) {
      if (engine.decks.get(id)?.pending) silence(id, null)
    },

    hold(id, position) {
      const track = music(id)
      if (!track?.src) return
      // What the host is about to start, or to go on with, finds its file open.
      if (!engine.decks.has(id)) attempt(() => ops.ensureDeck(track, 'main', 'sync'))
      silence(id, position)
      memory.pausedPlayback.set(id, { sourceUrl: track.src, position, outputBus: 'main' })
      commitPosition(core, track, 'main', position, 'sync')
    },

    rest(id, rewind) {
      const track = library.track(id)
      memory.pausedPlayback.delete(id)
      silence(id, rewind && track ? cueStart(track) : null)
      if (rewind) memory.resumePositions.delete(id)
    },

    seek(id, position) {
      const track = library.track(id)
      const deck = engine.decks.get(id)
      if (!track || !deck || deck.pending) return
      seekSounding(core, track, deck, position + DIP_SECONDS * deck.audio.playbackRate, 'sync')
    },

    fade: (id, mode, seconds) => ops.stopSelectedDecks([id], mode, seconds, 'sync'),

    start(id, run) {
      const track = music(id)
      if (track) void join(track, run)
    },
  }
}
