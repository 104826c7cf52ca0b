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

test('a card that is added on the host makes no follower deaf, not for a moment', async () => {
  const clock = new ManualClock()
  const cables = new TestCables(clock.timer)
  const open = (name: string, address: string) => {
    const library = testLibrary([testShow(SONGS.map((song) => music(song)))])
    return openComputer({ name, address, clock, cables, library, songs: SONGS, preferences: {} })
  }
  const [host, follower] = [await open('host', '10.0.0.1'), await open('follower', '10.0.0.2')]
  const { ops, library, sync } = host.player
  void sync.start({ role: 'host' })
  await clock.advance(1)
  const { code } = sync.state.get().status
  void follower.player.sync.start({ role: 'follower', host: `10.0.0.1:${host.sync.port}`, code: code! })
  await clock.advance(1)
  await host.player.open('a')
  await clock.advance(1)

  const show = library.activeProject()!
  const added = testCard(music('added', 'a'), SONGS.length)
  ops.replaceProject(show, { ...show, tracks: [...show.tracks, added] })
  const isHeard = () => follower.player.ops.readDecks().some(({ phase }) => phase === 'sounding')
  const followed: boolean[] = []
  for (let press = 0; press < 20; press += 1) {
    await host.player.press('Space')
    await clock.advance(0.12)
    followed.push(isHeard() === (press % 2 === 1))
  }
  expect(followed).not.toContain(false)
  expect(follower.player.library.activeProject()?.tracks).toHaveLength(SONGS.length + 1)
  host.end()
  follower.end()
})
