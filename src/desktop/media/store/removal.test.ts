import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, readdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { nameAudioWriter, protectAudioOutput } from '../../jobs/work-folders'
import { SerialQueue } from '../../storage/serial-queue'
import { StateStorage } from '../../storage/state-storage'
import { temporaryFolder } from '../../testing/folder'
import { MediaCollector } from './collector'
import { cleanupTemporaryMedia } from './left-overs'
import { MediaStore } from './media-store'
import type { MediaEntry } from './records'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const id = (letter: string) => letter.repeat(64)

async function setUp(letters: string, ledger?: string) {
  const root = await temporaryFolder()
  const storage = new StateStorage({ platform: 'linux', log() {} })
  const store = new MediaStore({ root, storage })
  await mkdir(store.folder)
  for (const letter of letters) await writeFile(join(store.folder, `${id(letter)}.mp3`), letter)
  await store.load()
  const ledgerFile = join(root, 'media-gc-candidates.json')
  if (ledger) await writeFile(ledgerFile, ledger)
  const state = {
    now: Date.now() + 11 * MINUTE,
    saved: new Set<string>(),
    pinned: [] as string[],
    busy: false,
    locked: false,
    unreadable: false,
  }
  const collector = () =>
    new MediaCollector({
      store,
      storage,
      ledgerFile,
      library: {
        writes: new SerialQueue(),
        savedMediaIds: async () => {
          if (state.unreadable) throw new Error('unreadable')
          return state.saved
        },
      },
      busy: [() => state.busy],
      pins: [() => state.pinned],
      removeCaches: async () => {
        if (state.locked) throw new Error('locked')
      },
      log() {},
      now: () => state.now,
    })
  const left = async () => (await readdir(store.folder)).map((name) => name[0]).join('')
  return { store, state, collector, left }
}

test('only music that nothing names leaves, once it is old enough', async () => {
  const { store, state, collector, left } = await setUp('abcde')
  state.saved = new Set([id('b')])
  state.pinned = [id('c')]
  const collect = () => collector().collect(new Set([id('a')]))
  const fresh = store.files[id('d')] as MediaEntry
  fresh.importedAt = new Date(state.now - 5 * MINUTE).toISOString()

  state.busy = true
  expect(await collect()).toEqual({ busy: true, removed: 0, pending: 0 })
  state.busy = false
  state.unreadable = true
  await expect(collect()).rejects.toThrow()
  expect(await left()).toBe('abcde')

  state.unreadable = false
  expect(await collect()).toEqual({ busy: false, removed: 1, pending: 0 })
  expect(await left()).toBe('abcd')
  expect(Object.keys(store.files)).toHaveLength(4)
  expect(store.files[id('d')]).toBe(fresh)
  state.now += 5 * MINUTE
  await collect()
  expect(await left()).toBe('abc')
})

test('a removal that did not succeed is finished later, unless the music came back', async () => {
  const { store, state, collector, left } = await setUp('ab')
  state.locked = true
  expect(await collector().collect(new Set())).toEqual({ busy: false, removed: 0, pending: 2 })
  expect(Object.keys(store.files)).toEqual([])
  await writeFile(join(store.folder, `${id('a')}.mp3`), 'a')
  store.files[id('a')] = {
    id: id('a'),
    storedName: `${id('a')}.mp3`,
    importedAt: new Date(state.now).toISOString(),
  } as MediaEntry
  state.locked = false
  expect(await collector().collect(new Set())).toEqual({ busy: false, removed: 1, pending: 0 })
  expect(await left()).toBe('a')
})

test.each([
  ['found without a library', undefined],
  ['whose ledger is damaged', '{"version":1,"pend'],
])('music %s stays for 30 days, unless a show has named it since', async (_, ledger) => {
  const { store, state, collector, left } = await setUp('abc', ledger)
  if (!ledger) await collector().keepFound()
  await collector().collect(new Set([id('a')]))
  expect(await left()).toBe('abc')

  await writeFile(join(store.folder, `${id('d')}.mp3`), 'd')
  state.now += DAY
  await collector().collect(new Set([id('b')]))
  expect(await left()).toBe('bcd')
  state.now += 28 * DAY
  await collector().collect(new Set([id('b')]))
  expect(await left()).toBe('bcd')
  state.now += DAY
  await collector().collect(new Set([id('b')]))
  expect(await left()).toBe('bd')
  state.now += DAY
  await collector().collect(new Set([id('b')]))
  expect(await left()).toBe('b')
})

test('music that was copied beside a library stays as well; what was to be removed still goes', async () => {
  const ledger = JSON.stringify({ version: 1, pending: [`${id('b')}.mp3`] })
  const { store, collector, left } = await setUp('ab', ledger)
  await collector().keepCopied(await store.load())
  await store.write()
  expect(await store.load()).toEqual([])
  await collector().collect(new Set())
  expect(await left()).toBe('a')
})

test('a start removes the left-overs of receives and renders by their exact names', async () => {
  const root = await temporaryFolder()
  const [mediaDirectory, proAudioDirectory] = [join(root, 'media'), join(root, 'pro-audio')]
  const uuid = '01234567-89ab-cdef-0123-456789abcdef'
  const gone = [
    `media/.sync-parts/${id('a')}-${uuid}.part`,
    `pro-audio/${id('a')}.json.${uuid}.tmp`,
    `pro-audio/${id('a')}.json.4711.${uuid}.tmp`,
    'pro-audio/render-aB3dE6/歌-专业处理.wav',
    'pro-audio/render-123456/processed.wav',
  ]
  const kept = [
    'media/.sync-parts/other.part',
    `pro-audio/${id('a')}.json`,
    'pro-audio/render-abcdef/processed.wav',
    'pro-audio/render-abcdef/notes.txt',
  ]
  for (const folder of [
    'media/.sync-parts',
    'pro-audio/render-aB3dE6',
    'pro-audio/render-123456',
    'pro-audio/render-abcdef',
  ]) {
    await mkdir(join(root, folder), { recursive: true })
  }
  for (const file of [...gone, ...kept]) await writeFile(join(root, file), '')
  await symlink(join(root, kept[0] as string), join(root, `media/.sync-parts/${id('b')}-${uuid}.part`))
  const counts = await cleanupTemporaryMedia({ mediaDirectory, proAudioDirectory }, () => {})
  expect(counts).toEqual({ removed: gone.length, failed: 0 })
  const files = (await readdir(root, { recursive: true })).filter(
    (name) => /\.\w+$/.test(name) && !name.endsWith('sync-parts'),
  )
  expect(files.sort()).toEqual([...kept, `media/.sync-parts/${id('b')}-${uuid}.part`].sort())
})

test('a render that has outlived a killed program is ended, and its folder goes', async () => {
  const root = await temporaryFolder()
  const folder = join(root, 'render-aB3dE6')
  await mkdir(folder)
  for (const name of ['processed.wav', 'seam']) await writeFile(join(folder, name), '')
  await protectAudioOutput(folder)
  const tool = spawn('sleep', ['60'])
  nameAudioWriter(folder, tool.pid!)
  const ended = once(tool, 'exit')
  await cleanupTemporaryMedia({ mediaDirectory: root, proAudioDirectory: root }, () => {})
  expect(await ended).toEqual([null, 'SIGKILL'])
  expect(await readdir(root)).toEqual([])
})
