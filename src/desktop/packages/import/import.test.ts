import { randomBytes } from 'node:crypto'
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ShowImportRequest, ShowImportResult } from '#shared/packages/records'
import type { AudioTrack, Project } from '#shared/show/records'
import { isPersistedState } from '#shared/show/saved/library-check'
import { category, show, song } from '#shared/testing/cards'
import type { DesktopContext } from '../../context'
import { inThisProcess } from '../../foreign/testing'
import { createFakeHost, type FakeHost, type FakeWindow } from '../../host/fake'
import type { MediaLibrary } from '../../media/media-library'
import { openLibrary } from '../../media/testing/library'
import { temporaryFolder } from '../../testing/folder'
import { buildShowExport } from '../content/build'
import type { ShowExportMedia } from '../format/make-manifest'
import { ShowTempCleanup } from '../format/scratch-folders'
import { exportShowPackage } from '../format/write-package'
import { craftPackage, manifestFile, showOf, storedFile } from '../testing/packages'
import { TransferTasks } from '../transfers/transfer-tasks'
import { importOperations } from './operations'
import { ShowPreviewStore } from './previews'

let folder: string
let packed: string
let songs: ShowExportMedia[]
let fake: FakeHost
let window: FakeWindow
let media: MediaLibrary
let transfers: TransferTasks
let operations: ReturnType<typeof importOperations>
let ids = 0
let localRules: number
let hasRoom: boolean

beforeEach(async () => {
  localRules = 0
  hasRoom = true
  folder = await temporaryFolder()
  packed = join(folder, '晚会.ombrix')
  songs = await Promise.all(
    ['开场.mp3', '谢幕.wav'].map((name) => storedFile(folder, name, randomBytes(50_000))),
  )
  await exportShowPackage(
    packed,
    songs.map((file, at) => showOf([file], { id: `show ${at}`, name: `晚会 ${at}` })),
    songs,
  )
  fake = createFakeHost()
  window = fake.open({ title: '', width: 1, height: 1, minWidth: 1, minHeight: 1, background: '' })
  media = (await openLibrary()).library
  transfers = new TransferTasks()
  const context = {
    ...{ host: fake.host, log() {}, foreign: inThisProcess, media, mainWindow: window },
    settings: { get: async () => ({ enabled: true, rules: Array(localRules) }) },
    library: {
      requireRoom: async () => {
        if (!hasRoom) throw new Error('full')
      },
    },
    importLocations: { options: async () => ({}), remember: async () => {} },
  } as unknown as DesktopContext
  const scratch = new ShowTempCleanup(join(folder, 'temp'))
  operations = importOperations(context, { transfers, previews: new ShowPreviewStore(), scratch })
})

const transferId = () => `transfer-${++ids}`
async function preview(path = packed) {
  const [handle] = media.grants.issue(window.page, [path])
  const answer = await operations['ombrixDesktop.previewShowImport']!(window, handle!, {
    transferId: transferId(),
  })
  if (answer.canceled) throw new Error('dismissed')
  return answer
}
const importShow = (options: object) =>
  operations['ombrixDesktop.importShow']!(window, {
    ...options,
    transferId: transferId(),
  } as ShowImportRequest)
const scratchFolders = () => readdir(join(folder, 'temp'))

test('only the chosen shows come, in the chosen order and with their music under its own name', async () => {
  const { previewToken, fileName, projects } = await preview()
  expect(fileName).toBe('晚会.ombrix')
  expect(projects.map(({ name, trackCount }) => [name, trackCount])).toEqual([
    ['晚会 0', 1],
    ['晚会 1', 1],
  ])
  for (const projectIndices of [[], [1, 1], [0.5], ['0'], [2]]) {
    const refused = importShow({ previewToken, projectIndices, settingsSections: [] })
    await expect(refused).rejects.toThrow('至少一个有效')
  }
  const answer = (await importShow({
    ...{ previewToken, projectIndices: [1], settingsSections: [] },
  })) as Extract<ShowImportResult, { canceled: false }>
  expect(answer.project.name).toBe('晚会 1（导入）')
  expect(answer).toMatchObject({ projectCount: 1, trackCount: 1, importedSettings: {}, appliedSections: [] })
  const { mediaId } = answer.project.tracks[0] as AudioTrack
  expect(mediaId).toBe(songs[1]!.mediaId)
  expect(Object.keys(media.store.files)).toEqual([mediaId])
  expect(media.store.entry(mediaId)?.sourceName).toBe('谢幕.wav')
  expect(await readFile(media.resolve(mediaId)!.path)).toEqual(await readFile(songs[1]!.path))
  // Nobody waits for its removal.
  await vi.waitFor(async () => expect(await scratchFolders()).toEqual([]), 10_000)
  await expect(importShow({ previewToken, projectIndices: [0], settingsSections: [] })).rejects.toThrow(
    '失效',
  )
})

test('a failed or cancelled preview leaves the one before; a good one takes its place', async () => {
  const { previewToken } = await preview()
  await expect(preview(await craftPackage(join(folder, 'bad.ombrix'), []))).rejects.toThrow('缺少项目设置')
  fake.choices.push([join(folder, 'song.mp3')])
  const pick = () =>
    operations['ombrixDesktop.previewShowImport']!(window, null, { transferId: transferId() })
  await expect(pick()).rejects.toThrow('请选择有效的 .ombrix 演出包')
  expect(await pick()).toEqual({ canceled: true })
  expect(await scratchFolders()).toHaveLength(1)

  const second = await preview()
  expect(second.previewToken).not.toBe(previewToken)
  await expect(importShow({ previewToken, projectIndices: [0], settingsSections: [] })).rejects.toThrow(
    '失效',
  )
  await operations['ombrixDesktop.cancelShowImport']!(window, second.previewToken)
  await vi.waitFor(async () => expect(await scratchFolders()).toEqual([]), 10_000)
})

test('what the library can’t hold any more is refused before its music is stored', async () => {
  const { previewToken } = await preview()
  hasRoom = false
  const importing = importShow({ previewToken, projectIndices: [0], settingsSections: [] })
  await expect(importing).rejects.toThrow('full')
  expect([media.store.files, await scratchFolders()]).toEqual([{}, []])
})

test('bytes that don’t fit their identifier end the import', async () => {
  const bytes = Buffer.from('another song')
  const { mediaId } = songs[0]!
  const listed = [{ mediaId, entry: 'media/0001.mp3', fileName: 'a.mp3', size: bytes.length }]
  const forged = await craftPackage(join(folder, 'forged.ombrix'), [
    manifestFile({ projects: [showOf([{ mediaId }])], media: listed }),
    { name: 'media/0001.mp3', bytes },
  ])
  const { previewToken } = await preview(forged)
  const importing = importShow({ previewToken, projectIndices: [0], settingsSections: [] })
  await expect(importing).rejects.toThrow('校验不一致')
  expect(await scratchFolders()).toEqual([])
})

test('without a preview the operator is asked for one show, page by page', async () => {
  const many = Array.from({ length: 9 }, (_, at) => showOf([], { id: `${at}`, name: `演出 ${at}` }))
  await mkdir(join(folder, 'many'))
  const file = join(folder, 'many', 'a.ombrix')
  await exportShowPackage(file, many, [])
  fake.choices.push([file], 4, 5, 0)
  const answer = (await importShow({})) as Extract<ShowImportResult, { canceled: false }>
  expect(answer.project.name).toBe('演出 8（导入）')
  expect(answer.sourcePath).toBe(file)
  const boxes = fake.calls
    .filter(([name]) => name === 'message')
    .map(([, box]) => box as { buttons: string[] })
  expect(boxes.map(({ buttons }) => buttons.length)).toEqual([6, 7, 3])
  fake.choices.push([file], 5)
  expect(await importShow({})).toEqual({ canceled: true })
  await expect(importShow({ scope: 'all', projectIndex: 1 })).rejects.toThrow('演出导入范围无效')
})

test('a show gets new identifiers throughout, and odd values of its cards never reach the library', async () => {
  const { mediaId } = songs[0]!
  const card = (id: string, patch: object) =>
    song(id, { mediaId, src: undefined, categoryId: 'one', ...patch })
  const odd = { title: 7, duration: 'long', fadeIn: null, cueOut: undefined, waveform: [2] }
  const project = show(
    [
      card('a', { jumpToStandby: true, standbyCategoryId: 'room' }),
      card('b', { loudnessGainDb: 3, loudnessMeasurementMediaId: songs[1]!.mediaId }),
      card('c', { ...odd, loudnessGainDb: 3, loudnessMeasurementMediaId: mediaId, categoryId: 'gone' }),
    ],
    {
      categories: [category('one'), category('room', { isStandby: true })],
      sequential: true,
      sequentialCategoryId: 'one',
    },
  )
  const file = join(folder, 'odd.ombrix')
  await exportShowPackage(file, [project], [songs[0]!])
  const { previewToken } = await preview(file)
  const answer = (await importShow({
    ...{ previewToken, projectIndices: [0], settingsSections: ['loudness'] },
  })) as Extract<ShowImportResult, { canceled: false }>
  const { tracks, categories, sequentialCategoryId } = answer.project as Project & { tracks: AudioTrack[] }
  const [one, room] = categories
  expect(new Set([...tracks, ...categories].map(({ id }) => id)).size).toBe(5)
  expect(tracks.map(({ id }) => id)).not.toContain('a')
  expect(sequentialCategoryId).toBe(one!.id)
  expect(tracks[0]).toMatchObject({
    categoryId: one!.id,
    standbyCategoryId: room!.id,
    src: `/media/${mediaId}`,
  })
  expect(tracks[1]).not.toHaveProperty('loudnessGainDb')
  expect(tracks[2]).toMatchObject({
    categoryId: one!.id,
    loudnessGainDb: 3,
    title: '',
    duration: 0,
    cueOut: 0,
  })
  expect(isPersistedState({ version: 1, projects: [answer.project], activeProjectId: '' })).toBe(true)
})

test('a schedule comes only as long as there is room for it, and only for the chosen shows', async () => {
  const { mediaId } = songs[0]!
  const shows = ['x', 'y'].map((id) => showOf([{ mediaId }], { id }))
  const rule = { enabled: true, time: '19:30:00', categoryId: 'opening' }
  const rules = shows.map(({ id }) => ({ ...rule, id, projectId: id, trackId: `${id}-0` }))
  const { projects, settings } = buildShowExport({
    projects: shows,
    outputFx: null,
    schedule: { enabled: true, rules },
  })
  const file = join(folder, 'planned.ombrix')
  await exportShowPackage(file, projects, [songs[0]!], { settings })
  const { previewToken, availableSections } = await preview(file)
  expect(availableSections).toEqual(['general', 'schedule'])
  const take = () => importShow({ previewToken, projectIndices: [1], settingsSections: ['schedule'] })
  localRules = 128
  await expect(take()).rejects.toThrow('将超过 128 条')
  localRules = 127
  const answer = (await take()) as Extract<ShowImportResult, { canceled: false }>
  const { id: projectId, tracks } = answer.project
  expect(answer.appliedSections).toEqual(['schedule'])
  expect(answer.importedSettings.schedule?.rules).toMatchObject([{ projectId, trackId: tracks[0]!.id }])
})
