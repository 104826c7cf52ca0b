import type { Room } from '../room'
import type { Seat } from '../seat'
import { heard, type Rule, songOfDeck, soundingOf } from './rule'

/** A follower that has come back needs so long. */
const STEADY_MS = 4000

/** The songs of the open show that the hall hears, each with its place. */
function playing(seat: Seat): Map<string, number> {
  const ids = seat.player.library.activeProject()?.tracks.map(({ id }) => id) ?? []
  const decks = soundingOf(seat).filter(({ id, bus }) => bus === 'main' && ids.includes(id))
  return new Map(decks.map(({ id, position }) => [songOfDeck(seat, id), position]))
}

const names = (songs: Map<string, number>) => [...songs.keys()].sort().join() || 'nothing'

/** Whether the host has led a follower for a while, and they hear each other. */
function steadily({ player, address }: Seat, { host, cables, clock }: Room) {
  let since = clock.now()
  return () => {
    const isLed = player.following.on.get() && player.sync.state.get().follow === 'led'
    const hears = host.player.sync.state.get().status.role === 'host' && !cables.isOut(address)
    if (!isLed || !hears) since = clock.now()
    return clock.now() - since > STEADY_MS
  }
}

/** A follower does what its host does, and its operator has the say where nobody else has. */
export const FOLLOWING: readonly Rule[] = [
  {
    name: 'other music than the host',
    passes: 2000,
    watch(seat, room) {
      const isSteady = steadily(seat, room)
      return () => {
        const [here, there] = [names(playing(seat)), names(playing(room.host))]
        return isSteady() && here !== there && `${here} instead of ${there}`
      }
    },
  },
  {
    name: 'another place than the host',
    passes: 1500,
    watch(seat, room) {
      const isSteady = steadily(seat, room)
      return () => {
        const there = playing(room.host)
        const apart = [...playing(seat)].find(([song, at]) => Math.abs(at - (there.get(song) ?? at)) > 0.15)
        return isSteady() && apart && `${apart[0]} at ${apart[1].toFixed(2)}, there ${there.get(apart[0])}`
      }
    },
  },
  {
    name: 'music after a stop of the host',
    passes: 800,
    watch(seat, room) {
      const isSteady = steadily(seat, room)
      return () => isSteady() && room.clock.now() > room.host.wishes.quietFrom && heard(seat).size > 0
    },
  },
  {
    name: 'keys that are refused though nobody leads',
    passes: 12_000,
    watch:
      ({ player, address }, { cables }) =>
      () =>
        cables.isOut(address) && player.guards.commands(),
  },
]
