import type { Stop } from '#shared/scope'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { Deck } from '../../audio/decks/deck'
import { isBusy, sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { ChaseOps, OutsideClock } from '../core/ops'
import { commitPosition, seekSounding } from './moved-positions'

/** A card that plays by its own clock may be so far from the one that it follows. */
const TOLERANCE_SECONDS = 0.12
/** Media elements round the positions that they are given. */
const SAME_PLACE_SECONDS = 0.001
/** Clocks tell their time more often than this. */
const SOON_SECONDS = 0.2
/** A card takes so long from its start until it is heard, and begins so much further on. */
const START_SECONDS = 0.04

/** Moves a card along with a clock from outside. */
export function createChase(core: PlayerCore): ChaseOps {
  const { env, store, memory, library, moments, engine, ops } = core
  let starting = false
  let stopWaiting: Stop = () => {}

  const stop = (id: string, mode: 'rewind' | 'pause') => ops.stopSelectedDecks([id], mode, 0, 'timecode')

  /** The clock has left the card. One that rests is left alone. */
  function leave(track: AudioTrack, position: number): void {
    const { id } = track
    const deck = engine.decks.get(id)
    if (!deck || !isBusy(deck)) {
      if (memory.pausedPlayback.has(id)) stop(id, 'rewind')
      return
    }
    const ends = position >= cueEnd(track)
    // It has begun early, or comes to its end by itself.
    const edge = ends ? cueEnd(track) - deck.position : deck.position - position
    if (edge <= TOLERANCE_SECONDS) return
    const { generation } = deck
    stop(id, 'rewind')
    if (!ends) return
    moments.tell('ended', { id, bus: 'main' })
    void ops.advanceSequential(id, generation)
  }

  /** The card waits there, and the transport shows it. */
  function park(track: AudioTrack, position: number): void {
    const { id } = track
    const busy = engine.decks.get(id)
    if (busy && isBusy(busy)) stop(id, 'pause')
    const deck = ops.ensureDeck(track, 'main', 'timecode')
    const isThere = memory.pausedPlayback.has(id) && store.get().playingId === id
    if (!deck || (isThere && Math.abs(deck.position - position) < SAME_PLACE_SECONDS)) return
    deck.markerPlayback?.beforeSeek()
    deck.moveTo(position)
    memory.pausedPlayback.set(id, { sourceUrl: deck.sourceUrl, position, outputBus: 'main' })
    store.batch(() => {
      store.set({ playingId: id })
      commitPosition(core, track, 'main', position, 'timecode')
    })
  }

  function correct(track: AudioTrack, deck: Deck, clock: OutsideClock): void {
    // While a decoder moves, its position says nothing.
    if (deck.seekTransition || deck.audio.seeking || deck.stopRequest || deck.waiting) return
    const place = () => cueStart(track) + clock.seconds()
    if (Math.abs(deck.position - place()) <= TOLERANCE_SECONDS) return
    seekSounding(core, track, deck, place, 'timecode')
  }

  async function start(track: AudioTrack, clock: OutsideClock): Promise<void> {
    starting = true
    const place = () => cueStart(track) + clock.seconds()
    const outcome = await ops.playCue(track, {
      ...({ kind: 'automatic', by: 'timecode', restart: false } as const),
      position: () => Math.max(cueStart(track), place() + START_SECONDS),
      startAllowed: () =>
        clock.running && place() >= cueStart(track) - TOLERANCE_SECONDS && place() < cueEnd(track),
    })
    starting = false
    clock.started(outcome)
  }

  function followClock(id: string, clock: OutsideClock): void {
    stopWaiting()
    const track = library.track(id)
    if (!track || !isAudioTrack(track)) return
    const [begin, end] = [cueStart(track), cueEnd(track)]
    const position = begin + clock.seconds()
    const deck = engine.decks.get(id)
    const isSounding = deck !== undefined && sounds(deck)
    if (clock.running && !isSounding && position < end) {
      /** Seconds until the card has to start, to be heard in time. */
      const left = begin - position - START_SECONDS
      if (left <= 0) {
        // A card that was ahead has just ended: its last moment isn't played twice.
        if (!starting && end - position > TOLERANCE_SECONDS) void start(track, clock)
        return
      }
      // In whole milliseconds: a timer that is cut off there comes too early, and has to be set again and again.
      if (left < SOON_SECONDS) stopWaiting = env.timer(Math.ceil(left * 1000), () => followClock(id, clock))
    }
    if (position < begin || position >= end) leave(track, position)
    else if (!clock.running) park(track, position)
    else if (isSounding) correct(track, deck, clock)
  }

  return { followClock }
}
