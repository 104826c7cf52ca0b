import { createHash, randomBytes } from 'node:crypto'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { SyncMediaDescriptor } from '#shared/sync/content'
import { openComputer } from '../testing/computer'
import { storeFile } from '../testing/show'
import type { SyncContentMedia } from './media'

const song = randomBytes(100)
const id = createHash('sha256').update(song).digest('hex')
const descriptor = { id, fileName: 'Song.mp3', size: 100, extension: '.mp3', mimeType: 'audio/mpeg' }
const { signal } = new AbortController()

async function receive(media: SyncContentMedia, bytes = song, file: SyncMediaDescriptor = descriptor) {
  const receiver = await media.receive(file, signal)
  try {
    await receiver.write(bytes.subarray(0, 60))
    await receiver.write(bytes.subarray(60))
    return await receiver.finish()
  } finally {
    await receiver.abort()
  }
}

test('a damaged file is received anew beside the old one, which may be playing', async () => {
  const { media, store } = await openComputer()
  await storeFile(store, song)
  const place = store.resolve(id)!.path
  await writeFile(place, 'x'.repeat(100))
  expect(await media.has(descriptor)).toBe(false)

  expect(await receive(media)).toMatchObject({ id, fileName: 'Song.mp3', url: `/media/${id}` })
  expect(await media.has(descriptor)).toBe(true)
  expect(store.entry(id)!.storedName).toMatch(/^[a-f0-9]{64}\.sync-[a-f0-9-]{36}\.mp3$/)
  expect(await readFile(store.resolve(id)!.path)).toEqual(song)
  expect(await readFile(place, 'utf8')).toBe('x'.repeat(100))
})

test('two that receive the same file at once end with one', async () => {
  const { media, store } = await openComputer()
  await Promise.all([receive(media), receive(media)])
  expect(await readdir(store.folder)).toEqual(['.sync-parts', `${id}.mp3`])
  expect(await readdir(join(store.folder, '.sync-parts'))).toEqual([])
})

test.each([
  ['one wrong bit', Buffer.concat([Buffer.from([song[0]! ^ 1]), song.subarray(1)]), {}, '完整性校验失败'],
  ['a byte too many', Buffer.concat([song, song]), {}, '数据长度无效'],
  ['too few', song.subarray(1), {}, '完整性校验失败'],
  ['a name that leads elsewhere', song, { fileName: '../../song.mp3' }, '信息无效'],
  ['a type that the store doesn’t know', song, { fileName: 'a.exe', extension: '.exe' }, '信息无效'],
  ['a type under another name', song, { mimeType: 'text/html' }, '信息无效'],
])('refuses %s, and keeps nothing of it', async (_name, bytes, patch, message) => {
  const { media, store } = await openComputer()
  await expect(receive(media, bytes, { ...descriptor, ...patch })).rejects.toThrow(message)
  expect((await readdir(store.folder, { recursive: true })).filter((name) => name.includes(id))).toEqual([])
  expect([...media.pinnedIds()]).toEqual([])
})

test.each([
  ['Song.WAV', 'Song.mp3'],
  ['A: Opening.mp3', `${id}.mp3`],
  ['one\\two.mp3', `${id}.mp3`],
  ['', `${id}.mp3`],
])('a song that was imported as "%s" is sent as "%s"', async (sourceName, fileName) => {
  const { media, store } = await openComputer()
  await storeFile(store, song, sourceName)
  expect(await media.describe([id])).toEqual([{ ...descriptor, fileName }])
})
