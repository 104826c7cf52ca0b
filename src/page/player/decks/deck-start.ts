import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { type Deck, nextGeneration } from '../../audio/decks/deck'
import { confirmEnvelope, silenceDeck } from '../../audio/decks/envelope'
import { keepForm } from '../../audio/decks/form'
import { playbackSettingsKey, trackForDeck } from '../../audio/decks/gain'
import { restDecoder } from '../../audio/decks/rest'
import type { PlayerCore } from '../core/core'

/** Media elements round the positions that they are given. */
const SAME_PLACE_SECONDS = 0.001

export interface DeckStart {
  /** The command of the bus that this start obeys. */
  command: number
  restart: boolean
  /** A paused card goes on: what its markers have started stays started. */
  resumePaused?: boolean
  /** Where the operator put the playhead while the card was silent. */
  position?: number | undefined
}

/** Takes a deck for a new start: silent, at the right place, every older start void. Answers the new generation. */
export function beginDeck(
  { memory, moments, loopFiles }: PlayerCore,
  deck: Deck,
  track: Track,
  start: DeckStart,
): number {
  const cueIn = cueStart(track)
  const cueOut = cueEnd(track)
  const outside = deck.position < cueIn - SAME_PLACE_SECONDS || deck.position >= cueOut
  const afresh = start.restart || (!start.resumePaused && (deck.playedGeneration === undefined || outside))
  const newPass = afresh || deck.markerPlayback?.needsBegin()

  // Who put a paused card at its end has ended it by hand, though it sounds once more.
  const endsByHand = start.resumePaused && memory.manualEnds.get(track.id) === deck.generation
  memory.startCommands.set(deck, start.command)
  deck.generation = nextGeneration()
  deck.playRequested = true
  deck.stopRequest = undefined
  deck.waiting = false
  if (endsByHand) memory.manualEnds.set(track.id, deck.generation)
  else memory.manualEnds.delete(track.id)
  silenceDeck(deck)
  restDecoder(deck)
  deck.isFadingOut = false
  const chosen = start.position !== undefined && start.position < cueOut ? start.position : cueIn
  const moves = start.position !== undefined || start.restart || outside
  // The points of a repeated file may have been moved while it sounded. Any other decoder starts sooner as it is.
  if (moves && deck.decoder.range) keepForm(loopFiles, deck, () => track, true)
  deck.pending = true
  if (moves) deck.moveTo(chosen)
  deck.knownPass = deck.pass
  deck.lastPass = track.loop ? Number.POSITIVE_INFINITY : deck.pass
  deck.midway = Math.abs(deck.position - cueIn) > SAME_PLACE_SECONDS
  if (newPass) deck.markerPlayback?.begin(deck.position)
  else deck.markerPlayback?.resume(deck.position)
  moments.tell('starting', { id: track.id, bus: deck.outputBus, afresh })
  return deck.generation
}

/** The card as its deck plays it at this moment: it may have been edited since its start began. */
export const cardNow = ({ library, ops }: PlayerCore, deck: Deck, track: Track): Track =>
  trackForDeck(deck, ops.scheduledTrack(library.track(track.id) ?? track))

/** The card really sounds: gives it its envelope, its end and its place in the history. */
export function confirmDeck(core: PlayerCore, deck: Deck, track: Track): void {
  const { ops, seeks } = core
  deck.pending = false
  const heard = cardNow(core, deck, track)
  confirmEnvelope(deck, heard)
  deck.appliedSettings = playbackSettingsKey(heard, deck.loudnessEnabled)
  deck.armCueEnd()
  deck.markerPlayback?.refresh()
  seeks.delete(track.id)
  ops.markDeckPlayed(track.id, deck)
}

/** Gives a start up, or ends a failed deck: silent, and whoever still waits for it gives up too. */
export function abandonDeck(deck: Deck): void {
  deck.markerPlayback?.cancel()
  deck.generation = nextGeneration()
  deck.pending = false
  deck.playRequested = false
  deck.stopRequest = undefined
  deck.waiting = false
  silenceDeck(deck)
  deck.isFadingOut = false
  deck.pause()
}
