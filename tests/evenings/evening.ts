import type { Project } from '#shared/show/records'
import { note } from '#shared/testing/cards'
import { TestCables } from '../../src/desktop/sync/testing/cables'
import { ManualClock } from '../../src/page/testing/clock'
import { type TestCard, testLibrary, testShow } from '../../src/page/testing/player'
import { type Chance, chanceOf } from './chance'
import { openComputer, SONGS } from './computer'
import { openDiary } from './diary'
import { FOLLOWER_HANDS, type Hand, HOST_HANDS, PADS } from './hands'
import { createRules } from './rules'
import { type Seat, takeSeat } from './seat'
import { idOf, secondsOf } from './songs'

/** One act, with a seed of its own: it is the same whatever comes before it. */
export interface Step {
  readonly at: 'host' | 'follower'
  readonly hand: string
  readonly seed: number
  /** Tenths of a second until the next one; two hands can also act at once. */
  readonly wait: number
}

export interface Evening {
  readonly clock: ManualClock
  readonly cables: TestCables
  readonly host: Seat
  /** None where one computer plays alone. */
  readonly follower: Seat | null
  /** The second computer joins the first one. */
  follow(): Promise<void>
}

const HANDS: Readonly<Record<Step['at'], Readonly<Record<string, Hand>>>> = {
  host: HOST_HANDS,
  follower: FOLLOWER_HANDS,
}
const STEPS = 25

const hasFollower = (seed: number) => seed % 3 === 0

export function stepsOf(seed: number): Step[] {
  const { next, pick, is } = chanceOf(seed * 7919)
  return Array.from({ length: STEPS }, () => {
    const at = hasFollower(seed) && is(0.4) ? 'follower' : 'host'
    const hand = pick(Object.keys(HANDS[at]))
    return { at, hand, seed: Math.floor(next() * 2 ** 31), wait: pick([0.2, 1, 3, 6, 31, 91]) }
  })
}

function cardsOf(songs: readonly string[], { is, pick, from }: Chance): TestCard[] {
  return songs.map((name) => {
    const duration = secondsOf(name)
    const marker = { waveformMarkers: [3], waveformMarkerLinks: [{ time: 3, targetId: pick(songs) }] }
    return {
      ...{ name, mediaId: idOf(name), src: `/media/${idOf(name)}`, duration, categoryId: 'songs' },
      solo: is(0.5),
      loop: is(0.25),
      fadeIn: pick([0, 0, from(0, 3)]),
      fadeOut: pick([0, 0, from(0, 3)]),
      cueIn: pick([0, 0, from(0, duration / 3)]),
      cueOut: pick([0, 0, from(duration / 2, duration)]),
      ...(is(0.2) && { playbackRate: pick([0.5, 2]), preservePitch: is(0.5) }),
      ...(is(0.3) && marker),
      ...(is(0.2) && { jumpToStandby: true, standbyCategoryId: 'room' }),
    }
  })
}

function showsOf(chance: Chance): Project[] {
  const category = (id: string, more = {}) => ({ id, name: id, color: '#11a99a', ...more })
  const categories = [category('songs'), category('room', { isStandby: true })]
  const cards = cardsOf(SONGS, chance)
  const inRoom = cards.map((card, at) => (at > 3 ? { ...card, categoryId: 'room' } : card))
  const sequence = chance.is(0.4) ? { sequential: true, sequentialCategoryId: null } : {}
  const words = note('words', { categoryId: 'songs', slot: 9, noteText: 'Hello' })
  const show = testShow(inRoom, { categories, ...sequence })
  const other = testShow([{ ...cards[0]!, name: 'other' }], { id: 'other', name: 'Other', categories })
  return [{ ...show, tracks: [...show.tracks, words] }, other]
}

/** What went wrong first, after how many steps, and all that had happened until then. */
export interface Fault {
  readonly wrong: string
  readonly after: number
  readonly diary: readonly string[]
}

export async function playEvening(seed: number, steps: readonly Step[]): Promise<Fault | null> {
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
  const open = async (name: string, address: string, own: readonly Project[]) =>
    takeSeat(
      await openComputer({
        ...{ name, address, clock, cables, songs: SONGS, preferences, prepareMs },
        library: testLibrary(own),
      }),
    )
  const host = await open('host', '10.0.0.1', shows)
  const follower = hasFollower(seed) ? await open('follower', '10.0.0.2', shows.toReversed()) : null
  const evening: Evening = {
    clock,
    cables,
    host,
    follower,
    async follow() {
      const { sync } = host.player
      if (sync.state.get().status.role !== 'host') await sync.start({ role: 'host' })
      const { code } = sync.state.get().status
      if (!follower || !code || follower.player.sync.state.get().status.role !== 'off') return
      await follower.player.sync.start({ role: 'follower', host: `${host.address}:${host.sync.port}`, code })
    },
  }
  const { control, midi } = host.player
  midi.plug('desk')
  await clock.advance(0.1)
  void control.enable(true)
  await clock.advance(0.1)
  for (const [at, action] of PADS.entries()) {
    control.learn(action)
    midi.send('desk', 0x90, 60 + at, 100)
    midi.send('desk', 0x90, 60 + at, 0)
  }
  control.change({
    timecodeEnabled: true,
    offset: '01:00:00:00',
    lossBehavior: chance.pick(['stop', 'pause', 'continue']),
  })
  if (chance.is(0.3)) void host.player.ops.changeOutput('hall')
  await clock.advance(5)
  if (follower) {
    void evening.follow()
    await clock.advance(1)
    void follower.player.sync.acceptContent()
    await clock.advance(1)
  }

  const diary = openDiary(clock)
  diary.follow(host)
  if (follower) diary.follow(follower)
  const look = createRules(evening)
  try {
    for (const [after, { at, hand, seed, wait }] of steps.entries()) {
      const seat = evening[at]!
      diary.note(`${at}: ${hand}`)
      seat.ends.commandAt = clock.now()
      void HANDS[at][hand]!(seat, chanceOf(seed), evening)
      for (let left = wait; left > 0; left -= 1) {
        await clock.advance(0.1 * Math.min(1, left))
        const wrong = look()
        if (wrong) return { wrong, after, diary: diary.lines }
      }
    }
    return null
  } finally {
    host.end()
    follower?.end()
  }
}
