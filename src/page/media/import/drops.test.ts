// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { Project } from '#shared/show/records'
import { ATTRIBUTE } from '../../marks'
import { go, testLibrary, testShow } from '../../testing/player'
import { droppedEntryFiles } from './dropped-entries'
import type { FileDrag } from './import-host'
import { importedTrackTitle } from './import-names'

beforeEach(() => {
  URL.createObjectURL = (file) => `blob:${(file as File).name}`
})

interface Drop {
  /** What lies under the pointer, and where on it: 0 is its left and upper edge, 1 its right and lower one. */
  on?: Element
  at?: number
  entries?: readonly FileSystemEntry[]
  files?: readonly File[]
}

const SIZE = 100

function drop({ on = document.body, at = 0, files = [song('new.wav')], entries = [] }: Drop): FileDrag {
  on.getBoundingClientRect = () => new DOMRect(0, 0, SIZE, SIZE)
  const items = files.map((_, index) => ({ kind: 'file', webkitGetAsEntry: () => entries[index] ?? null }))
  const dataTransfer = { types: ['Files'], files, items, dropEffect: 'none' } as unknown as DataTransfer
  const [clientX, clientY] = [at * SIZE, at * SIZE]
  return { target: on, clientX, clientY, dataTransfer, preventDefault() {}, stopPropagation() {} }
}

const song = (name: string, type = 'audio/wav') => new File(['x'], name, { type })

function marked(attribute: string, value: string): Element {
  const element = document.createElement('i')
  element.setAttribute(attribute, value)
  return element
}

/** Browsers answer a folder in pieces, and in no order. */
function folder(name: string, ...children: FileSystemEntry[]): FileSystemEntry {
  const pieces = [children.slice(0, 1), children.slice(1), []]
  const createReader = () => ({
    readEntries: (done: (piece: FileSystemEntry[]) => void) => done(pieces.shift()!),
  })
  return { name, isDirectory: true, isFile: false, createReader } as unknown as FileSystemEntry
}

const entryOf = (file: File) =>
  ({
    name: file.name,
    isFile: true,
    file: (done: (file: File) => void) => done(file),
  }) as unknown as FileSystemEntry

async function setUp(fields: Partial<Project> = {}, view: 'grid' | 'list' = 'grid') {
  const project = testShow([{ name: 'one' }, { name: 'two' }], fields)
  const player = await go({ library: testLibrary([project]), preferences: { libraryView: view } })
  return {
    ...player,
    state: player.store.get,
    titles: () =>
      [...player.derived.visible()]
        .map(({ title, allSlot, slot }) => `${title} ${allSlot ?? slot}`)
        .join(', '),
  }
}

const card = () => marked(ATTRIBUTE.trackId, 'one')

test.each<[string, Drop, Parameters<typeof setUp>, string]>([
  ['the left half of a card', { on: card(), at: 0.4 }, [], 'new 0, one 1, two 2'],
  ['the right half of a card', { on: card(), at: 0.6 }, [], 'one 0, new 1, two 2'],
  ['an empty cell', { on: marked(ATTRIBUTE.emptySlot, '7') }, [], 'one 0, two 1, new 7'],
  ['anywhere else', {}, [], 'one 0, two 1, new 2'],
  [
    'an empty cell of a sorted show',
    { on: marked(ATTRIBUTE.emptySlot, '7') },
    [{ sortMode: 'import-asc' }],
    'one 0, two 1, new 2',
  ],
])('music dropped on %s lands there', async (_name, dropped, [fields, view], expected) => {
  const { ops, titles, advance } = await setUp(fields, view)
  void ops.onDrop(drop(dropped))
  await advance(1)
  expect(titles()).toBe(expected)
})

test('a place in a sorted show makes its order the operator’s own, and says so', async () => {
  const { ops, titles, state, advance } = await setUp({ sortMode: 'import-desc' })
  void ops.onDrop(drop({ on: card(), at: 0 }))
  await advance(1)
  expect(titles()).toBe('two 0, new 1, one 2')
  expect(state().infoNotice).toBe('已按指定位置插入，排列已切换为手动')
})

test('without a desktop side, folders become categories and their music plays from memory', async () => {
  const { ops, state, advance } = await setUp()
  const files = ['10.mp3', '2.mp3', '1.mp3'].map((name) => song(name))
  const entries = [
    folder('Show', ...files.map(entryOf)),
    entryOf(song('loose.wav')),
    entryOf(song('a.mov', 'video/quicktime')),
  ]
  void ops.onDrop(drop({ entries, files: [song('Show'), song('loose.wav'), song('a.mov')] }), true)
  await advance(2)
  const [{ categories, tracks }] = state().projects as [Project]
  expect(categories.map(({ name }) => name)).toEqual(['Show', 'Show (2)'])
  const inCategory = (at: number) =>
    tracks.filter(({ categoryId }) => categoryId === categories[at]!.id).map(({ title }) => title)
  expect([inCategory(0), inCategory(1)]).toEqual([
    ['one', 'two', 'loose'],
    ['1', '2', '10'],
  ])
  expect(state().activeCategoryId).toBe(categories[1]!.id)
  expect(state().infoNotice).toBe('请使用桌面版导入视频，桌面版会先提取音频再保存')
  expect(tracks.at(-1)).toMatchObject({ status: 'ready', src: 'blob:loose.wav' })
})

test.each<[string, Partial<Drop>, (player: Awaited<ReturnType<typeof setUp>>) => unknown, string]>([
  ['a locked show', {}, ({ store }) => store.set({ showLocked: true }), '演出锁已开启，解锁后才能导入素材'],
  [
    'a library that is not back yet',
    {},
    ({ store }) => store.set({ restore: 'running' }),
    '项目尚未恢复完成，暂时不能导入素材',
  ],
  ['no show', {}, ({ store }) => store.set({ projects: [] }), '请先创建演出项目'],
  [
    'a show package among music',
    { files: [song('a.wav'), song('b.OMBRIX')] },
    () => {},
    '请一次拖入一个演出包，音乐文件请单独拖入',
  ],
  [
    'a show package that nothing can open',
    { files: [song('b.ombrix')] },
    () => {},
    '暂时不能导入演出包，请拖入音乐文件或文件夹',
  ],
  [
    'more music than one import takes',
    { files: Array.from({ length: 1001 }, () => song('a.wav')) },
    () => {},
    '单次最多导入 1000 首音乐',
  ],
  [
    'a show package that waits for its choices',
    {},
    ({ guards }) => guards.add({ imports: () => 'dialog' }),
    '请先完成或关闭当前导入导出窗口',
  ],
  ['an import', {}, ({ ops }) => ops.beginImportSession('choosing'), '正在导入素材，请等待本次导入完成'],
])('%s refuses a drop with its reason', async (_name, dropped, prepare, notice) => {
  const player = await setUp()
  prepare(player)
  const before = player.state().projects
  await player.ops.onDrop(drop(dropped))
  expect(player.state()).toMatchObject({ infoNotice: notice, projects: before })
})

test('cancelling ends the walk through a folder that never answers', async () => {
  const controller = new AbortController()
  const silent = { isDirectory: true, createReader: () => ({ readEntries: vi.fn() }) }
  const walk = droppedEntryFiles(silent as unknown as FileSystemEntry, controller.signal)
  controller.abort()
  await expect(walk).rejects.toMatchObject({ code: 'import_canceled' })
})

test.each([
  ['Live.mp3.mp3', 'Live.mp3'],
  ['.mp3', '.mp3'],
  ['Act 1. Dawn.FLAC', 'Act 1. Dawn'],
  ['\u200b\u00a0.wav', '\u200b\u00a0.wav'],
  ['\u200b', 'Fallback'],
])('the title of %j is %j', (fileName, title) => {
  expect(importedTrackTitle(fileName, 'Fallback')).toBe(title)
})
