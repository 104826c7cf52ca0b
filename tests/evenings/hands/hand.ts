import { isAudioTrack } from '#shared/show/records'
import type { Chance } from '../chance'
import type { Room } from '../room'
import type { Seat } from '../seat'

/** One thing that somebody does, or that happens. */
export type Hand = (seat: Seat, chance: Chance, room: Room) => unknown
export type Hands = Readonly<Record<string, Hand>>

export const cardsOf = ({ player }: Seat) =>
  (player.library.activeProject()?.tracks ?? []).filter(isAudioTrack)

export const someCard = (seat: Seat, { pick }: Chance) => pick(cardsOf(seat))
