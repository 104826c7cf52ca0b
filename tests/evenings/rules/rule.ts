import type { Room } from '../room'
import type { Seat } from '../seat'
import { songOf } from '../songs'

/** What must never be so for longer than a moment. */
export interface Rule {
  readonly name: string
  /** Milliseconds that it may last. */
  readonly passes: number
  /** Begins to watch a computer. What it answers is asked ten times a second, and tells what is wrong. */
  watch(seat: Seat, room: Room): () => unknown
}

const OUTPUTS = ['default', 'hall', 'ears']

export const decksOf = ({ player }: Seat) => player.ops.readDecks().filter(({ phase }) => phase !== 'silent')

/** Without those that fade to a stop. */
export const soundingOf = (seat: Seat) =>
  decksOf(seat).filter(({ phase, stop }) => phase === 'sounding' && !stop)

/** Of a deck's card, which may be gone already. */
export const songOfDeck = ({ player }: Seat, id: string) => songOf(player.engine.decks.get(id)!.sourceUrl)

/** How loud each song is in all outputs together. */
export function heard({ player }: Seat): Map<string, number> {
  const songs = new Map<string, number>()
  for (const output of OUTPUTS) {
    for (const [file, level] of Object.entries(player.audio.heard(output))) {
      if (level > 0.001) songs.set(songOf(file), (songs.get(songOf(file)) ?? 0) + level)
    }
  }
  return songs
}
