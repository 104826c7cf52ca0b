import type { OutputBus } from '../../audio/decks/deck'
import { isBusy, sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { PlaybackRole } from '../core/state'

/** What follows on the bus follows such a card. */
export const isLeading = (role: PlaybackRole): boolean => role === 'song' || role === 'standby'

/** What the cards of a bus that sound or start are to the show. One that fades to its stop is over. */
export function createWhoPlays({ memory, library, engine, ops }: PlayerCore) {
  const roleOf = (id: string): PlaybackRole => memory.playbackLists.get(id)?.role ?? 'song'

  function rolesBeside(bus: OutputBus, finishedId: string): PlaybackRole[] {
    const checked = [...memory.inspections].flatMap(([id, { role }]) => {
      const track = library.track(id)
      return id !== finishedId && track && ops.desiredOutputBus(track) === bus ? [role] : []
    })
    const playing = [...engine.decks].flatMap(([id, deck]) =>
      id !== finishedId && deck.outputBus === bus && !deck.stopRequest && isBusy(deck) ? [roleOf(id)] : [],
    )
    return [...checked, ...playing]
  }

  return {
    roleOf,

    /** Nothing follows the card before others are over. */
    othersPlay: (bus: OutputBus, finishedId: string) =>
      rolesBeside(bus, finishedId).some((role) => role !== 'marker'),

    songPlays: (bus: OutputBus, finishedId: string) => rolesBeside(bus, finishedId).some(isLeading),

    /** Whose end decides what follows: under a jingle, that of the song, which may be over already, or gone. */
    leadingCard(bus: OutputBus, id: string): string | undefined {
      if (roleOf(id) !== 'jingle') return id
      const songs = [...engine.decks].filter(([other, deck]) => {
        return deck.outputBus === bus && sounds(deck) && !deck.stopRequest && isLeading(roleOf(other))
      })
      const [newest] = songs.sort(([, a], [, b]) => b.order - a.order)
      return newest?.[0] ?? memory.bus[bus].over?.id
    },
  }
}
