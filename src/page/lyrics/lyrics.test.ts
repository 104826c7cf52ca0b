/*
 * Runs the lyrics of a whole test player against a desktop whose settings are played by two
 * functions. `start` hands over the stored value under the key 'lyrics' and notes what is written,
 * so a test can compare the state in memory with what reached the settings. The tests cover the
 * library, the switch under a followed computer, and the lyrics of single cards.
 */
import { expect, it } from 'vitest'
import type { LyricsCatalog } from '#shared/lyrics/records'
import { lyrics } from '#shared/testing/lyrics'
import type { Answers } from '../bridge/joined'
import { createTestDesktop } from '../testing/desktop'
import { go, testLibrary, testShow } from '../testing/player'

const catalog = (...ids: string[]): LyricsCatalog => ({
  version: 1,
  enabled: true,
  entries: ids.map((id) => lyrics(id)),
})

async function start(stored: unknown, answers: Answers = {}) {
  const writes: unknown[] = []
  // `answers` is spread last, so a test can put its own setter in place of this one; `writes` then
  // stays empty.
  const desktop = createTestDesktop(testLibrary([testShow([{ name: 'a' }, { name: 'b' }])]), {
    'ombrixProSettings.get': (key) => (key === 'lyrics' ? (stored as never) : null),
    'ombrixProSettings.set': (_, value) => {
      writes.push(value)
      return { ok: true }
    },
    ...answers,
  })
  const player = await go({ desktop: desktop.bridge })
  return { player, desktop, writes, library: player.lyrics.library }
}

it('a library is in force once it is read or saved', async () => {
  const { player, library, writes } = await start(catalog('a'))
  expect(player.lyrics.lyricsEnabled()).toBe(true)
  const next = { ...catalog('a', 'b'), enabled: false }
  const saving = library.change(next)
  // Asked for while the first change is still being saved, so it is turned down and `writes` ends
  // up holding `next` alone. The switch keeps its old value until that save succeeds.
  expect(await library.change(catalog())).toBe(false)
  expect(player.lyrics.lyricsEnabled()).toBe(true)
  expect(await saving).toBe(true)
  expect([library.state.get().catalog, player.lyrics.lyricsEnabled(), writes]).toEqual([next, false, [next]])
})

it.each([
  ['of another version', { ...catalog('a'), version: 2 }],
  ['damaged in one entry', { ...catalog('a'), entries: [lyrics('a'), lyrics('b', { lines: [] })] }],
  ['that holds a song twice', catalog('a', 'a')],
  ['that is none', [1]],
])('a library %s is refused as a whole, and nothing is written over it', async (_, stored) => {
  const { library, writes } = await start(stored)
  expect(library.state.get()).toMatchObject({
    loaded: false,
    error: '歌词库读取失败，请重新打开软件后重试',
    catalog: { entries: [] },
  })
  // Even a sound catalog is turned down after a failed load, since saving it would replace the
  // stored one.
  expect([await library.change(catalog('a')), writes]).toEqual([false, []])
})

it('what can’t be saved changes nothing, and says why', async () => {
  const { library } = await start(null, {
    'ombrixProSettings.set': () => {
      throw new Error('磁盘空间不足')
    },
  })
  expect(await library.change({ ...catalog('a'), entries: [lyrics('a', { lines: [] })] })).toBe(false)
  expect(library.state.get().error).toBe('部分歌词内容无效，未保存本次更改')
  // Unlike the entry without lines, this catalog gets as far as the setter, so the error carries
  // the text thrown there.
  expect(await library.change(catalog('a'))).toBe(false)
  expect(library.state.get()).toMatchObject({ saving: false, catalog: { entries: [] } })
  expect(library.state.get().error).toContain('磁盘空间不足')
})

it('the computer that is followed has the say about the switch, once it knows it', async () => {
  const { player } = await start(catalog('a'))
  const seen = () => player.lyrics.displaySwitch.get()
  // A host that has said nothing yet counts as followed, while `enabled` falls back to the
  // library's own value, true here.
  player.lyrics.followHost({})
  expect(seen()).toEqual({ enabled: true, following: true })
  player.lyrics.followHost({ lyricsEnabled: false })
  expect(seen()).toEqual({ enabled: false, following: true })
  player.lyrics.followHost(null)
  expect(seen()).toEqual({ enabled: true, following: false })
})

it('cards get their lyrics and are saved with them, but not while the show is locked', async () => {
  const { player, desktop } = await start(null)
  const { onBindings } = player.lyrics
  const words = lyrics('words', { match: 'auto' })
  const broken = { ...lyrics('broken'), version: 2 as never }
  expect(onBindings([{ trackId: 'a', lyrics: words }])).toBe(true)
  // True means that the shows could be edited, not that the lyrics were usable: this document is
  // dropped and card b stays without any.
  expect(onBindings([{ trackId: 'b', lyrics: broken }])).toBe(true)
  await player.advance(1)
  const saved = () => desktop.saved!.projects[0]!.tracks.map((card) => card.lyrics)
  expect(saved()).toEqual([words, undefined])
  await player.ops.toggleShowLock()
  // A change without lyrics would clear the card; the lock stops it before the store is touched,
  // so the card keeps the very same object.
  expect(onBindings([{ trackId: 'a' }])).toBe(false)
  expect(player.card('a').lyrics).toBe(words)
})
