import { cueEnd, cueStart } from '#shared/show/cue-range'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { Deck } from '../../audio/decks/deck'
import { isBusy, sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { ChaseOps } from '../core/ops'
import { commitPosition, seekSounding } from './moved-positions'

/** A card that plays by its own clock may be so far from the one that it follows. */
const TOLERANCE_SECONDS = 0.12
/** Media elements round the positions that they are given. */
const SAME_PLACE_SECONDS = 0.001

/** Moves a card along with a clock from outside. */
export function createChase(core: PlayerCore): ChaseOps {
  const { store, memory, library, moments, engine, ops } = core
  let starting = false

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
    // It comes to its end by itself.
    if (ends && sounds(deck) && cueEnd(track) - deck.position <= TOLERANCE_SECONDS) return
    const { generation } = deck
    const wasPrimary = store.get().playingId === id
    stop(id, 'rewind')
    if (!ends) return
    moments.tell('ended', { id, bus: 'main' })
    void ops.advanceSequential(id, generation, wasPrimary)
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

  function correct(track: AudioTrack, deck: Deck, position: number): void {
    // While a decoder moves, its position says nothing.
    if (deck.seekTransition || deck.audio.seeking || deck.stopRequest || deck.waiting) return
    if (Math.abs(deck.position - position) <= TOLERANCE_SECONDS) return
    seekSounding(core, track, deck, position, 'timecode')
  }

  return {
    followClock(id, clock) {
      const track = library.track(id)
      if (!track || !isAudioTrack(track)) return null
      const place = () => cueStart(track) + clock.seconds()
      const isWithin = () => place() >= cueStart(track) && place() < cueEnd(track)
      const position = place()
      const deck = engine.decks.get(id)
      if (!isWithin()) leave(track, position)
      else if (!clock.running) park(track, position)
      else if (deck && sounds(deck)) correct(track, deck, position)
      // A card that was ahead has just ended: its last moment isn't played twice.
      else if (!starting && cueEnd(track) - position > TOLERANCE_SECONDS) {
        starting = true
        const startAllowed = () => clock.running && isWithin()
        return ops
          .playCue(track, {
            kind: 'automatic',
            by: 'timecode',
            restart: false,
            position: place,
            startAllowed,
          })
          .finally(() => {
            starting = false
          })
      }
      return null
    },
  }
}
