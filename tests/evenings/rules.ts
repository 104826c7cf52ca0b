import type { Evening } from './evening'
import { differs, soundOf } from './level'
import type { Seat } from './seat'
import { songOf } from './songs'

/** What must never be so for longer than a moment. Answers what is wrong, for people to read. */
interface Rule {
  readonly name: string
  /** Milliseconds that it may last. */
  readonly passes: number
  /** Asked of a follower, as long as its host leads it. */
  readonly isLed?: true
  broken(seat: Seat, evening: Evening): unknown
}

const OUTPUTS = ['default', 'hall', 'ears']

const decksOf = ({ player }: Seat) => player.ops.readDecks().filter(({ phase }) => phase !== 'silent')
const soundingOf = (seat: Seat) => decksOf(seat).filter(({ phase, stop }) => phase === 'sounding' && !stop)
/** Of a deck's card, which may be gone already. */
const songOfCard = ({ player }: Seat, id: string) => songOf(player.engine.decks.get(id)!.sourceUrl)

/** How loud each song is in all outputs together. */
function heard({ player }: Seat): Map<string, number> {
  const songs = new Map<string, number>()
  for (const output of OUTPUTS) {
    for (const [file, level] of Object.entries(player.audio.heard(output))) {
      if (level > 0.001) songs.set(songOf(file), (songs.get(songOf(file)) ?? 0) + level)
    }
  }
  return songs
}

/** The songs of the open show that a hall hears. */
const playing = (seat: Seat) =>
  soundingOf(seat)
    .filter(
      ({ id, bus }) =>
        bus === 'main' && seat.player.library.activeProject()?.tracks.some((card) => card.id === id),
    )
    .map(({ id }) => songOfCard(seat, id))
    .sort()

const RULES: readonly Rule[] = [
  {
    name: 'music after a stop',
    passes: 0,
    broken: (seat, { clock }) => clock.now() > seat.wishes.quietFrom && heard(seat).size > 0,
  },
  {
    name: 'a key without an answer',
    passes: 600,
    broken({ player, wishes }) {
      const { infoNotice, errorNotice } = player.store.get()
      if (infoNotice || errorNotice) wishes.isWaiting = false
      return wishes.isWaiting
    },
  },
  {
    name: 'a card that never starts',
    passes: 3000,
    broken: (seat) => decksOf(seat).some(({ phase }) => phase === 'starting'),
  },
  {
    name: 'more than five at once',
    passes: 100,
    broken: (seat) => soundingOf(seat).length > 5,
  },
  {
    name: 'a song is heard that no card plays',
    passes: 200,
    broken(seat) {
      const meant = decksOf(seat).map(({ id }) => songOfCard(seat, id))
      return [...heard(seat).keys()].find((song) => !meant.includes(song))
    },
  },
  {
    name: 'another level than the card has',
    passes: 300,
    broken(seat) {
      const levels = heard(seat)
      const songs = decksOf(seat).map(({ id }) => songOfCard(seat, id))
      return soundingOf(seat).flatMap((deck) => {
        const card = seat.player.library.track(deck.id)
        const song = songOfCard(seat, deck.id)
        // Of two cards with one song, nobody hears which is which.
        if (!card || deck.seeking || songs.indexOf(song) !== songs.lastIndexOf(song)) return []
        const promised = seat.levelOf(card, deck)
        const level = levels.get(song) ?? 0
        if (promised === null || !differs(level, promised)) return []
        const where = `${deck.id} at ${deck.position.toFixed(1)} s`
        return `${where} has ${level.toFixed(2)}, not ${promised.toFixed(2)} (${soundOf(card)})`
      })[0]
    },
  },
  {
    name: 'music that stops by itself',
    passes: 0,
    broken(seat, { clock }) {
      const { player, ends, sounded } = seat
      const silent = [...sounded].filter((id) => !decksOf(seat).some((deck) => deck.id === id))
      const lost = silent.find((id) => !ends.cards.has(id) && player.library.track(id))
      sounded.clear()
      for (const { id } of soundingOf(seat)) sounded.add(id)
      ends.cards.clear()
      return clock.now() - ends.commandAt > 300 && !player.following.led.get() && lost
    },
  },
  {
    name: 'a card that starts again and again',
    passes: 0,
    broken: ({ starts }, { clock }) =>
      [...starts].find(([, times]) => times.filter((at) => at > clock.now() - 2500).length > 6)?.[0],
  },
  {
    name: 'a transport that names nothing while music plays',
    passes: 500,
    broken(seat) {
      const { track, stoppedPreview } = seat.player.derived.transport()
      return soundingOf(seat).some(({ bus }) => bus === 'main') && (!track || stoppedPreview)
    },
  },
  {
    name: 'a transport that plays in silence',
    passes: 500,
    broken: (seat) => decksOf(seat).length === 0 && seat.player.derived.transport().playing,
  },
  {
    name: 'keys that are refused though nobody leads',
    passes: 12_000,
    broken: ({ player, address }, { cables }) => cables.isOut(address) && player.guards.commands(),
  },
  {
    name: 'phones see silence',
    passes: 1000,
    broken: (seat) =>
      soundingOf(seat).some(({ bus }) => bus === 'main') &&
      !seat.player.store.get().playingId &&
      seat.shown()?.isPlaying === false,
  },
  {
    name: 'phones see music',
    passes: 1000,
    broken: (seat) => heard(seat).size === 0 && decksOf(seat).length === 0 && seat.shown()?.isPlaying,
  },
  {
    isLed: true,
    name: 'other music than the host',
    passes: 4000,
    broken(seat, { host }) {
      const [here, there] = [seat, host].map((one) => playing(one).join())
      return here !== there && `${here || 'nothing'} instead of ${there || 'nothing'}`
    },
  },
  {
    isLed: true,
    name: 'music after a stop of the host',
    passes: 0,
    broken: (seat, { host, clock }) => clock.now() > host.wishes.quietFrom + 800 && heard(seat).size > 0,
  },
]

/** They hear each other, and have for a while: a follower that comes back needs a moment. */
const STEADY_MS = 4000

const hearsHost = ({ player, address }: Seat, { host, cables }: Evening) =>
  player.following.on.get() &&
  player.sync.state.get().follow === 'led' &&
  host.player.sync.state.get().status.role === 'host' &&
  !cables.isOut(address)

/** Asks every rule for every computer; answers the first that is broken. */
export function createRules(evening: Evening): () => string | null {
  const { clock, host, follower } = evening
  /** Since when something is so. */
  const began = new Map<string, number>()
  const lasts = (what: string, isSo: unknown, ms: number) => {
    if (!isSo) began.delete(what)
    else if (!began.has(what)) began.set(what, clock.now())
    return isSo && clock.now() - began.get(what)! >= ms
  }
  return () => {
    const isSteady = follower && lasts('led', hearsHost(follower, evening), STEADY_MS)
    for (const seat of follower ? [host, follower] : [host]) {
      for (const { name, passes, isLed, broken } of RULES) {
        const rule = `${seat.name}: ${name}`
        const what = (!isLed || (seat === follower && isSteady)) && broken(seat, evening)
        if (lasts(rule, what, passes)) return typeof what === 'string' ? `${rule}: ${what}` : rule
      }
    }
    return null
  }
}
