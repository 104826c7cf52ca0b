import { beforeAll, expect, test } from 'vitest'
import { TestCables } from '../../src/desktop/sync/testing/cables'
import { ManualClock } from '../../src/page/testing/clock'
import { testCard, testLibrary, testShow } from '../../src/page/testing/player'
import { digestAtOnce } from '../harness/digest'
import { openComputer, SONGS } from './computer'
import { idOf, secondsOf } from './songs'

beforeAll(digestAtOnce)

const music = (name: string, song = name) => ({
  ...{ name, mediaId: idOf(song), src: `/media/${idOf(song)}`, duration: secondsOf(song), loop: true },
})

/** A host that plays, and a follower. What that one lacks comes when the test says so. */
async function playTogether(way?: number) {
  const clock = new ManualClock()
  const cables = new TestCables(clock.timer, way)
  const open = (name: string, address: string, songs: readonly string[]) => {
    const other = { ...testShow([]), id: 'other', name: 'Other' }
    const library = testLibrary([testShow(SONGS.map((song) => music(song))), other])
    return openComputer({ name, address, clock, cables, library, songs, preferences: {} })
  }
  const host = await open('host', '10.0.0.1', [...SONGS, '0', '1'])
  const follower = await open('follower', '10.0.0.2', SONGS)
  let bring = () => {}
  follower.files.media.requireSpace = async (bytes) => {
    if (bytes === 0) return
    await new Promise<void>((resolve) => {
      bring = resolve
    })
  }
  const { ops, library, sync } = host.player
  void sync.start({ role: 'host' })
  await clock.advance(1)
  const { code } = sync.state.get().status
  void follower.player.sync.start({ role: 'follower', host: `10.0.0.1:${host.sync.port}`, code: code! })
  await clock.advance(1)
  await host.player.open('a')
  await clock.advance(1)
  return {
    clock,
    bring: () => bring(),
    add(song: string) {
      const show = library.activeProject()!
      const added = testCard(music(`new ${song}`, song), show.tracks.length)
      ops.replaceProject(show, { ...show, tracks: [...show.tracks, added] })
    },
    async lookAtAnother(seconds = 0.5) {
      for (const show of ['other', 'show']) {
        void ops.chooseProject(show)
        await clock.advance(seconds)
      }
    },
    turnDown: () => ops.updateTracksById(['a'], { volumeRatio: 40 }),
    levels: () => [host, follower].map(({ player }) => Object.values(player.heard())),
    cards: () => follower.player.library.activeProject()!.tracks.length - SONGS.length,
    /** Whether the follower plays and rests with its host, each time that this one does. */
    async follows(presses: number): Promise<boolean> {
      const isHeard = () => follower.player.ops.readDecks().some(({ phase }) => phase === 'sounding')
      const followed: boolean[] = []
      for (let press = 0; press < presses; press += 1) {
        await host.player.press('Space')
        await clock.advance(0.12 + (way ?? 0) / 1000)
        followed.push(isHeard() === (press % 2 === 1))
      }
      return !followed.includes(false)
    },
    end() {
      host.end()
      follower.end()
    },
  }
}

test('a card that is added on the host makes no follower deaf, not for a moment', async () => {
  const { add, follows, cards, end } = await playTogether()
  add('a')
  expect([await follows(20), cards()]).toEqual([true, 1])
  end()
})

test('a second change that comes just when the first one opens makes no follower deaf until it is there', async () => {
  const deaf: number[] = []
  for (let ms = 0; ms <= 120; ms += 10) {
    const { clock, add, bring, follows, cards, end } = await playTogether()
    add('0')
    await clock.advance(0.5)
    add('1')
    await clock.advance(ms / 1000)
    bring()
    if (!(await follows(6))) deaf.push(ms)
    bring()
    await clock.advance(1)
    expect(cards()).toBe(2)
    end()
  }
  expect(deaf).toEqual([])
})

test('a host that looks at another show while a song is on its way to a follower leads on with all other cards', async () => {
  const { clock, add, lookAtAnother, follows, cards, bring, end } = await playTogether()
  add('0')
  await clock.advance(0.5)
  await lookAtAnother()
  expect([await follows(6), cards()]).toEqual([true, 0])
  bring()
  await clock.advance(1)
  expect([await follows(6), cards()]).toEqual([true, 1])
  end()
})

test('a card that is turned down while a song is on its way to a follower is turned down there, too', async () => {
  const { clock, add, turnDown, levels, end } = await playTogether()
  add('0')
  await clock.advance(0.5)
  turnDown()
  await clock.advance(0.3)
  expect(levels()).toEqual([[0.4], [0.4]])
  end()
})

test('a second change that comes before a slow network tells that the first one opens makes no follower deaf', async () => {
  const deaf: number[] = []
  for (let ms = 0; ms <= 40; ms += 20) {
    const { clock, add, bring, follows, end } = await playTogether(50)
    add('0')
    await clock.advance(1)
    bring()
    await clock.advance(ms / 1000)
    add('1')
    await clock.advance(0.2)
    if (!(await follows(6))) deaf.push(ms)
    end()
  }
  expect(deaf).toEqual([])
})

test('a look at another show, before a slow network tells that a song is open, makes no follower deaf until the next one is', async () => {
  const deaf: number[] = []
  for (let ms = 0; ms <= 900; ms += 100) {
    const { clock, add, bring, lookAtAnother, follows, end } = await playTogether(100)
    add('0')
    await clock.advance(1)
    bring()
    await clock.advance(ms / 1000)
    await lookAtAnother(0.05)
    add('1')
    await clock.advance(1.5)
    if (!(await follows(4))) deaf.push(ms)
    end()
  }
  expect(deaf).toEqual([])
})
