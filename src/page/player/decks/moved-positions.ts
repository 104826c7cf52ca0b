import { cueEnd } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import type { Deck, OutputBus } from '../../audio/decks/deck'
import { trackForDeck } from '../../audio/decks/gain'
import { seekDeckSmoothly } from '../../audio/decks/seek'
import type { PlayerCore } from '../core/core'
import type { Caller } from '../core/moments'

/** Playhead and out point brought this close together mean that the operator ended the card. */
export const MANUAL_END = 0.05

/** Writes down where a card's playhead has been put. `by` is missing when the deck has moved by itself. */
export function commitPosition(
  core: PlayerCore,
  track: Track,
  bus: OutputBus,
  position: number,
  by?: Caller,
): void {
  const { store, memory, moments, engine, clock, ops } = core
  const { id } = track
  memory.resumePositions.set(id, position)
  const paused = memory.pausedPlayback.get(id)
  if (paused && paused.sourceUrl === track.src && paused.outputBus === bus) {
    memory.pausedPlayback.set(id, { ...paused, position })
  }
  const deck = engine.decks.get(id)
  if (deck) {
    const atEnd = position >= cueEnd(track) - MANUAL_END
    if (atEnd) memory.manualEnds.set(id, deck.generation)
    else memory.manualEnds.delete(id)
  }
  if (bus === 'monitor') clock.setTrack(id, position)
  else if (store.get().playingId === id) ops.turnPrimary(id, position)
  ops.transportChanged()
  if (by) moments.tell('moved', { id, bus, position, by })
}

/** `place`: where to, asked anew when it is a clock's. */
export function seekSounding(
  core: PlayerCore,
  track: Track,
  deck: Deck,
  place: number | (() => number),
  by?: Caller,
): void {
  const { library, engine, ops } = core
  const { id } = track
  const latest = () => library.track(id) ?? track
  seekDeckSmoothly(deck, place, {
    current: () => engine.decks.get(id) === deck && library.track(id) !== undefined,
    track: () => trackForDeck(deck, ops.scheduledTrack(latest())),
    committed: (position) => commitPosition(core, latest(), deck.outputBus, position, by),
    failed: () => ops.failPlayback(track, deck, '跳转暂未完成，请重新点击播放。'),
  })
}
