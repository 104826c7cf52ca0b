/*
 * Runs the lyrics area through real settings and storage in a temporary folder, made anew for each
 * test. What is saved by one settings instance is read by another, so the answers have to come
 * from the file.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { LyricsCatalog } from '#shared/lyrics/records'
import { lyrics } from '#shared/testing/lyrics'
import { Settings } from '../settings/areas'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { lyricsArea } from './library-area'

let folder: string
let file: string
beforeEach(async () => {
  folder = await temporaryFolder()
  // Must be the name under which the settings store this area, or the damage below would go to a
  // file that nobody reads.
  file = join(folder, 'pro-settings-lyrics.json')
})
const open = () => {
  const log = () => {}
  const settings = new Settings({ folder, storage: new StateStorage({ platform: 'linux', log }) })
  settings.addAreas([lyricsArea({ log })])
  return settings
}
const library = (...ids: string[]): LyricsCatalog => ({
  version: 1,
  enabled: true,
  entries: ids.map((id) => lyrics(id)),
})

test('a library is read as it was saved', async () => {
  expect(await open().get('lyrics')).toBeNull()
  await open().set('lyrics', library('a', 'b'))
  expect(await open().get('lyrics')).toEqual(library('a', 'b'))
  // One entry over the limit; the refused save must leave the two entries stored before.
  await expect(
    open().set('lyrics', library(...Array.from({ length: 5001 }, (_, at) => `n${at}`))),
  ).rejects.toThrow('歌词库最多支持 5000 份歌词')
  expect(await open().get('lyrics')).toEqual(library('a', 'b'))
})

test('a damaged one is refused and left as it is, even beside a good backup', async () => {
  const settings = open()
  await settings.set('lyrics', library('a'))
  // The second save is there so that a good backup of the first exists.
  await settings.set('lyrics', library('a', 'b'))
  // One text breaks off in the middle, the other is valid JSON but no record.
  for (const damaged of ['{"version":1,"ent', 'null']) {
    await writeFile(file, damaged)
    await expect(open().get('lyrics')).rejects.toThrow('歌词库读取失败，原文件已保留，请重试')
    expect(await readFile(file, 'utf8')).toBe(damaged)
  }
})
