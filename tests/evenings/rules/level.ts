import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { rangeEnd } from '../../../src/page/audio/decoders/loop-file'
import type { DeckFacts } from '../../../src/page/player/core/ops'
import type { TestPlayer } from '../../../src/page/testing/player'

/** How far what is heard may be from what is promised: a position is some hundredths of a second old. */
const TOLERANCE = 0.15
/** A jump is over by then. */
const SETTLES_MS = 300
const NEVER = Number.NEGATIVE_INFINITY

export const differs = (level: number, promised: number) => Math.abs(level - promised) > TOLERANCE

/** How loud a card is at a place of its file when it plays from its beginning, 0 to 1: what its settings promise. */
function promisedLevel(card: Track, position: number): number {
  const [start, end] = [cueStart(card), cueEnd(card)]
  const fadeOut = Math.min(card.fadeOut, end - start)
  const fadeIn = Math.min(card.fadeIn, end - start - fadeOut)
  const risen = fadeIn > 0 ? Math.min(1, (position - start) / fadeIn) : 1
  // The ear takes a fall for even that is steep at first.
  const left = fadeOut > 0 ? Math.min(1, (end - position) / fadeOut) ** 2 : 1
  return (Math.max(0, Math.min(risen, left)) * (card.volumeRatio ?? 100)) / 100
}

/** How a card is set, to compare and to read. */
export const soundOf = ({
  loop,
  fadeIn,
  fadeOut,
  cueIn,
  cueOut,
  playbackRate = 1,
  volumeRatio = 100,
}: Track) =>
  JSON.stringify({ loop, fadeIn, fadeOut, cueIn, cueOut, playbackRate, volumeRatio }).replaceAll('"', '')

/** Knows how loud each card has to be now, in every pass of a loop; null where that hangs on what was done to it. */
export function createLevels({ env, moments, library, following, ops, engine }: TestPlayer) {
  /** When each card was last put elsewhere than where it begins. */
  const moved = new Map<string, number>()
  const seen = new Map<string, { readonly position: number; readonly at: number }>()
  const edited = new Map<string, { readonly sound: string; readonly at: number }>()
  moments.on('moved', ({ id }) => void moved.set(id, env.now()))
  moments.on('sounding', ({ id }) => {
    const card = library.track(id)
    const deck = ops.readDecks().find((one) => one.id === id)
    // A follower may join a song there that its host has jumped back in.
    const isWhole = !following.on.get() && card && deck && Math.abs(deck.position - cueStart(card)) < 0.1
    moved.set(id, isWhole ? NEVER : env.now())
    seen.delete(id)
  })

  /** The card as its present pass has it: a file that repeats keeps its points until the turn, wherever they are moved. */
  function asHeard(card: Track): Track {
    const range = engine.decks.get(card.id)?.decoder.range
    return range ? { ...card, cueIn: range.start, cueOut: Math.min(cueEnd(card), rangeEnd(range)) } : card
  }

  return (own: Track, { position, fadeInUntil }: DeckFacts): number | null => {
    const card = asHeard(own)
    const now = env.now()
    const sound = soundOf(own)
    if (edited.get(card.id)?.sound !== sound) edited.set(card.id, { sound, at: now })
    const before = seen.get(card.id)
    seen.set(card.id, { position, at: now })
    const due = before ? before.position + ((now - before.at) / 1000) * (card.playbackRate ?? 1) : position
    // Only the turn of a loop is no jump.
    if (Math.abs(position - due) > 0.1 && due < cueEnd(card) - 0.1) moved.set(card.id, now)
    if (position < cueStart(card)) return null
    const passBegan = now - ((position - cueStart(card)) / (card.playbackRate ?? 1)) * 1000
    const changedAt = Math.max(moved.get(card.id) ?? NEVER, edited.get(card.id)!.at)
    const isInBody =
      position > Math.max(fadeInUntil, card.fadeIn + cueStart(card)) && position < cueEnd(card) - card.fadeOut
    return isInBody || passBegan > changedAt + SETTLES_MS ? promisedLevel(card, position) : null
  }
}
