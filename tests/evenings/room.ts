import type { PersistedState, Project } from '#shared/show/records'
import { TestCables } from '../../src/desktop/sync/testing/cables'
import { ManualClock } from '../../src/page/testing/clock'
import { testLibrary } from '../../src/page/testing/player'
import { chanceOf } from './chance'
import { openComputer, SONGS } from './computer'
import { PADS } from './hands/machines'
import { type Seat, takeSeat } from './seat'
import { showsOf } from './show'
import { createTape } from './tape'

/** The computers of an evening, with all that they have in common. */
export interface Room {
  readonly clock: ManualClock
  readonly cables: TestCables
  readonly tape: ReturnType<typeof createTape>
  readonly host: Seat
  /** None where one computer plays alone. */
  readonly follower: Seat | null
  /** The second computer joins the first one. */
  follow(): Promise<void>
  /** Another start of the host's program, with what it has saved. */
  reopen(library: PersistedState, settings: Map<string, unknown>): Promise<Seat>
}

/** Another room for each seed, made ready for the evening. */
export async function openRoom(seed: number, hasFollower: boolean): Promise<Room> {
  const chance = chanceOf(seed)
  const clock = new ManualClock()
  const cables = new TestCables(clock.timer)
  const shows = showsOf(chance)
  const preferences = {
    escapeFadeOut: chance.is(0.4),
    escapeFadeOutSeconds: 2,
    stopButtonFadeOut: chance.is(0.4),
    stopButtonFadeOutSeconds: 1,
    postFadeOut: chance.is(0.3),
  }
  const prepareMs = chance.pick([10, 3000])
  const open = async (
    name: string,
    address: string,
    library: PersistedState,
    settings?: Map<string, unknown>,
  ) => {
    const devices = { name, address, clock, cables, songs: SONGS }
    return takeSeat(await openComputer({ ...devices, library, settings, preferences, prepareMs }))
  }
  const openNew = (name: string, address: string, own: readonly Project[]) =>
    open(name, address, testLibrary(own))
  const host = await openNew('host', '10.0.0.1', shows)
  const follower = hasFollower ? await openNew('follower', '10.0.0.2', shows.toReversed()) : null
  const room: Room = {
    clock,
    cables,
    tape: createTape(clock, (...bytes) => host.player.midi.send('desk', ...bytes)),
    host,
    follower,
    async follow() {
      const { sync } = host.player
      if (sync.state.get().status.role !== 'host') await sync.start({ role: 'host' })
      const { code } = sync.state.get().status
      if (!follower || !code || follower.player.sync.state.get().status.role !== 'off') return
      await follower.player.sync.start({ role: 'follower', host: `${host.address}:${host.sync.port}`, code })
    },
    reopen: (library, settings) => open('host', '10.0.0.1', library, settings),
  }
  const { control, midi, ops } = host.player
  midi.plug('desk')
  await clock.advance(0.1)
  void control.enable(true)
  await clock.advance(0.1)
  for (const [at, action] of PADS.entries()) {
    control.learn(action)
    midi.send('desk', 0x90, 60 + at, 100)
    midi.send('desk', 0x90, 60 + at, 0)
  }
  const lossBehavior = chance.pick(['stop', 'pause', 'continue'] as const)
  control.change({ timecodeEnabled: true, offset: '01:00:00:00', lossBehavior })
  if (chance.is(0.3)) void ops.changeOutput('hall')
  await clock.advance(5)
  if (follower) {
    void room.follow()
    await clock.advance(1)
    void follower.player.sync.acceptContent()
    await clock.advance(1)
  }
  return room
}
