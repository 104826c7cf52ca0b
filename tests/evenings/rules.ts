import type { Evening } from './evening'
import { differs } from './level'
import type { Seat } from './seat'
import { songOf } from './songs'

/** What must never be so for longer than a moment. Answers what is wrong, for people to read. */
interface Rule {
  readonly name: string
  /** Milliseconds that it may last. */
  readonly passes: number
  broken(seat: Seat, evening: Evening): unknown
}

const OUTPUTS = ['default', 'ears']

const decksOf = ({ player }: Seat) => player.ops.readDecks().filter(({ phase }) => phase !== 'silent')
const soundingOf = (seat: Seat) => decksOf(seat).filter(({ phase, stop }) => phase === 'sounding' && !stop)
const songOfCard = ({ player }: Seat, id: string) => songOf(player.library.track(id)?.mediaId ?? '/?')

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
        return `${deck.id} at ${deck.position.toFixed(1)} s has ${level.toFixed(2)}, not ${promised.toFixed(2)}`
      })[0]
    },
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
]

/** What a follower owes to its host, as long as they hear each other. */
const FOLLOWING: readonly Rule[] = [
  {
    name: 'other music than the host',
    passes: 4000,
    broken(seat, { host }) {
      const [here, there] = [seat, host].map((one) => playing(one).join())
      return here !== there && `${here || 'nothing'} instead of ${there || 'nothing'}`
    },
  },
  {
    name: 'music after a stop of the host',
    passes: 0,
    broken: (seat, { host, clock }) => clock.now() > host.wishes.quietFrom + 800 && heard(seat).size > 0,
  },
]

const isLed = ({ player, address }: Seat, { host, cables }: Evening) =>
  player.following.on.get() &&
  player.sync.state.get().follow === 'led' &&
  host.player.sync.state.get().status.role === 'host' &&
  !cables.isOut(address)

/** Asks every rule for every computer; answers the first that is broken. */
export function createRules(evening: Evening): () => string | null {
  const seats = [evening.host, evening.follower].filter((seat) => seat !== null)
  /** Since when each is broken. */
  const since = new Map<string, number>()
  return () => {
    const now = evening.clock.now()
    for (const seat of seats) {
      for (const { name, passes, broken } of [...RULES, ...FOLLOWING]) {
        const key = `${seat.name}: ${name}`
        const isAsked = !FOLLOWING.some((rule) => rule.name === name) || isLed(seat, evening)
        const what = isAsked && broken(seat, evening)
        if (!what) since.delete(key)
        else if (!since.has(key)) since.set(key, now)
        if (what && now - since.get(key)! >= passes) return typeof what === 'string' ? `${key}: ${what}` : key
      }
    }
    return null
  }
}
