import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { nodeFiles } from '../../storage/files'
import { StateStorage } from '../../storage/state-storage'
import { temporaryFolder } from '../../testing/folder'
import { DeferredIndexWriter } from './index-writer'
import { MediaStore } from './media-store'
import type { AudioVerification, MediaEntry } from './records'

const ID = 'a'.repeat(64)
const OTHER = 'b'.repeat(64)

const entry = (id: string, more: Partial<MediaEntry> = {}): MediaEntry => ({
  id,
  storedName: `${id}.mp3`,
  sourceName: '歌.mp3',
  mimeType: 'audio/mpeg',
  size: 3,
  lastModified: 1,
  importedAt: '2026-01-01T00:00:00.000Z',
  ...more,
})
const document = (...entries: MediaEntry[]) =>
  JSON.stringify({ version: 1, files: Object.fromEntries(entries.map((one) => [one.id, one])) })

async function setUp({
  readFails,
  isFull,
}: {
  readFails?: (path: string) => boolean
  isFull?: () => boolean
} = {}) {
  const root = await temporaryFolder()
  const log = () => {}
  const files = {
    ...nodeFiles,
    readFile: (async (path: string, ...rest: []) => {
      if (readFails?.(String(path))) throw Object.assign(new Error('I/O'), { code: 'EIO' })
      return nodeFiles.readFile(path, ...rest)
    }) as typeof nodeFiles.readFile,
    rename: (async (from, to) => {
      if (isFull?.()) throw Object.assign(new Error('full'), { code: 'ENOSPC' })
      return nodeFiles.rename(from, to)
    }) as typeof nodeFiles.rename,
  }
  const storage = new StateStorage({ platform: 'linux', log, files, wait: async () => {} })
  const store = new MediaStore({ root, storage })
  return { root, store, index: join(root, 'media-index.json') }
}

test('a damaged index gives way to its backup, without the entries that could lead elsewhere', async () => {
  const { root, store, index } = await setUp()
  const newest = 'c'.repeat(64)
  await mkdir(join(root, 'media'))
  await writeFile(join(root, 'media', `${newest}.wav`), 'imported after the backup')
  await writeFile(index, '{"version":2,"files":{}}')
  const outside = entry(OTHER, { storedName: `${OTHER}./../../secret` })
  await writeFile(`${index}.backup`, document(entry(ID), outside))
  await store.load()
  expect(Object.keys(store.files).sort()).toEqual([ID, newest])
  expect(store.files[ID]).toEqual(entry(ID))
  expect(store.resolve(ID)?.path).toBe(join(store.folder, `${ID}.mp3`))
  expect([store.resolve(OTHER), store.resolve(ID.toUpperCase()), store.resolve('toString')]).toEqual([
    null,
    null,
    null,
  ])
})

test('an index that can not be read is tried again for a while, and never silences a show', async () => {
  let failures = 3
  const { root, store, index } = await setUp({
    readFails: (path) => path.endsWith('media-index.json') && failures-- > 0,
  })
  await mkdir(join(root, 'media'))
  await writeFile(join(root, 'media', `${OTHER}.wav`), 'imported after the backup')
  await writeFile(index, document(entry(ID, { sourceName: 'newest' }), entry(OTHER)))
  await writeFile(`${index}.backup`, document(entry(ID)))
  await store.load()
  expect(store.files[ID]?.sourceName).toBe('newest')
  failures = Number.POSITIVE_INFINITY
  await store.load()
  expect([store.files[ID], store.resolve(OTHER)?.mimeType]).toEqual([entry(ID), 'audio/wav'])
})

test('stored files of which the index has never heard are known by their names', async () => {
  const { root, store, index } = await setUp()
  const received = `${ID}.sync-${'0'.repeat(36)}.wav`
  await mkdir(join(root, 'media'))
  for (const name of [`${ID}.wav`, received, `${OTHER}.flac`, 'notes.txt', `${OTHER}.exe`]) {
    await writeFile(join(root, 'media', name), 'abc')
  }
  await store.load()
  expect(store.files[ID]).toMatchObject({ storedName: received, mimeType: 'audio/wav', size: 3 })
  expect(store.files[OTHER]).toMatchObject({ storedName: `${OTHER}.flac`, mimeType: 'audio/flac' })
  expect(Object.keys(store.files)).toHaveLength(2)

  await writeFile(index, document(entry(OTHER)))
  await store.load()
  expect(store.files[OTHER]).toEqual(entry(OTHER))
  expect(store.files[ID]?.storedName).toBe(received)
})

test('a commit keeps what a check has learnt meanwhile, and changes nothing when it fails', async () => {
  let full = false
  const { store, index } = await setUp({ isFull: () => full })
  await writeFile(index, document(entry(ID)))
  await store.load()
  const live = store.files[ID] as MediaEntry
  const committing = store.commit(
    new Map<string, Partial<MediaEntry>>([
      [ID, { playbackId: OTHER }],
      [OTHER, entry(OTHER)],
    ]),
  )
  live.verification = { duration: 5 } as AudioVerification
  await committing
  expect(store.files[ID]).toBe(live)
  expect(live).toMatchObject({ playbackId: OTHER, verification: { duration: 5 } })
  expect(JSON.parse(await readFile(index, 'utf8')).files[OTHER]).toEqual(entry(OTHER))

  full = true
  await expect(store.commit(new Map([[ID, { sourceName: 'changed' }]]))).rejects.toThrow()
  expect(live.sourceName).toBe('歌.mp3')
})

test('what checks learn is written once, after an import session, and on demand within one', async () => {
  let writes = 0
  const writer = new DeferredIndexWriter({
    write: async (covers) => {
      covers()
      writes += 1
    },
    onError: () => {},
  })
  writer.beginBatch('session-1')
  writer.markDirty()
  writer.markDirty()
  expect(writer.idle).toBe(false)
  await writer.flush()
  expect([writes, writer.idle]).toEqual([1, true])
  await writer.flush()
  expect(writes).toBe(1)
})
