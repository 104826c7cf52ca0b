import { cueEnd, cueStart } from '#shared/show/cue-range'
import { createLevels, differs, soundOf } from './level'
import { decksOf, heard, type Rule, songOfDeck, soundingOf } from './rule'

const AGAIN_MS = 2500
const AGAIN_AND_AGAIN = 6

/** What the hall hears is what the cards promise and what people want. */
export const SOUND: readonly Rule[] = [
  {
    name: 'music after a stop',
    passes: 0,
    watch:
      (seat, { clock }) =>
      () =>
        clock.now() > seat.wishes.quietFrom && heard(seat).size > 0,
  },
  {
    name: 'music that stops by itself',
    passes: 0,
    watch(seat, { clock }) {
      const { player, wishes } = seat
      /** Cards that sounded at the last look, and those that have come to an end since. */
      let before: readonly string[] = []
      const ended = new Set<string>()
      player.moments.on('ended', ({ id }) => void ended.add(id))
      player.moments.on('stopped', ({ id }) => void ended.add(id))
      return () => {
        const now = decksOf(seat).map(({ id }) => id)
        const lost = before.find((id) => !now.includes(id) && !ended.has(id) && player.library.track(id))
        before = soundingOf(seat).map(({ id }) => id)
        ended.clear()
        return clock.now() - wishes.actedAt > 300 && !player.following.led.get() && lost
      }
    },
  },
  {
    name: 'a card that never starts',
    passes: 3000,
    watch: (seat) => () => decksOf(seat).find(({ phase }) => phase === 'starting')?.id,
  },
  {
    name: 'a card that starts again and again',
    passes: 0,
    watch({ player }, { clock }) {
      let starts: { id: string; at: number }[] = []
      player.moments.on('starting', ({ id }) => {
        const card = player.library.track(id)
        // A shorter one may be a loop of its own.
        if (card && cueEnd(card) - cueStart(card) > 0.5) starts.push({ id, at: clock.now() })
      })
      return () => {
        starts = starts.filter(({ at }) => at > clock.now() - AGAIN_MS)
        return starts.find(({ id }) => starts.filter((one) => one.id === id).length > AGAIN_AND_AGAIN)?.id
      }
    },
  },
  {
    name: 'more than five at once',
    passes: 100,
    watch: (seat) => () => soundingOf(seat).length > 5,
  },
  {
    name: 'a song that no card plays',
    passes: 200,
    watch: (seat) => () => {
      const meant = decksOf(seat).map(({ id }) => songOfDeck(seat, id))
      return [...heard(seat).keys()].find((song) => !meant.includes(song))
    },
  },
  {
    name: 'another level than the card has',
    passes: 300,
    watch(seat) {
      const levelOf = createLevels(seat.player)
      return () => {
        // Ramps stand still then.
        if (seat.player.audio.contexts.some(({ state }) => state === 'interrupted')) return false
        const levels = heard(seat)
        const songs = decksOf(seat).map(({ id }) => songOfDeck(seat, id))
        return soundingOf(seat).flatMap((deck) => {
          const card = seat.player.library.track(deck.id)
          const song = songOfDeck(seat, deck.id)
          // Of two cards with one song, nobody hears which is which.
          if (!card || deck.seeking || songs.indexOf(song) !== songs.lastIndexOf(song)) return []
          const promised = levelOf(card, deck)
          const level = levels.get(song) ?? 0
          if (promised === null || !differs(level, promised)) return []
          const where = `${deck.id} at ${deck.position.toFixed(1)} s`
          return `${where} has ${level.toFixed(2)}, not ${promised.toFixed(2)} (${soundOf(card)})`
        })[0]
      }
    },
  },
]
