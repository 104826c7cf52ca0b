// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { AudioImportResult, ImportedMedia } from '#shared/media/records'
import type { AudioTrack } from '#shared/show/records'
import { isLoadablePersistedState } from '#shared/show/saved/library-check'
import type { Answers } from '../../bridge/joined'
import { createTestDesktop } from '../../testing/desktop'
import { go, testLibrary, testShow } from '../../testing/player'
import type { ImportProgress } from './import-host'

const idOf = (name: string) =>
  [...name]
    .map((letter) => letter.charCodeAt(0).toString(16))
    .join('')
    .padStart(64, '0')

const fileOf = (fileName: string): ImportedMedia => ({
  id: idOf(fileName),
  name: fileName.slice(0, -4),
  fileName,
  extension: fileName.slice(-4),
  mimeType: 'audio/wav',
  size: 1,
  lastModified: 0,
  url: `/media/${idOf(fileName)}`,
})

const CHECKED = {
  ok: true,
  asset: {
    ...{ duration: 180, formatLabel: 'WAV', waveform: [0.5] },
    ...{ cacheHit: true, needsPreparation: false, needsSeekIndex: false },
  },
} as const

/** Names of one batch each; "-" is a file that can't be read. */
function answerOf(batches: readonly string[], at: number): AudioImportResult {
  const names = batches.map((batch) => batch.split(' '))
  const count = (to: number) => names.slice(0, to).flat().length
  const [files, lost] = [true, false].map((kept) => names[at]!.filter((name) => (name !== '-') === kept))
  return {
    canceled: false,
    files: files!.map(fileOf),
    errors: lost!.map(() => ({ fileName: 'lost.wav', code: 'import_failed', message: '无法读取' })),
    batch: {
      planId: 'plan',
      batchIndex: at,
      total: count(names.length),
      processed: count(at + 1),
      done: at === names.length - 1,
    },
  }
}

/** The real Player before a desktop half that answers an import with these batches. */
async function setUp(batches: readonly string[], answers: Answers = {}, cards = ['old']) {
  const project = testShow(cards.map((name) => ({ name })))
  const desktop = createTestDesktop(testLibrary([project]), {
    'ombrixDesktop.beginAudioImport': (start) => start,
    'ombrixDesktop.cancelAudioImport': () => ({ safeToContinue: true }),
    'ombrixDesktop.finishAudioImport': () => ({ finished: true, canceled: false, pending: false }),
    'ombrixDesktop.recordAudioImportDiagnostic': () => {},
    'ombrixDesktop.selectAudioFiles': () => answerOf(batches, 0),
    'ombrixDesktop.nextAudioImportBatch': ({ batchIndex }) => answerOf(batches, batchIndex),
    ...answers,
  })
  const player = await go({ desktop: desktop.bridge })
  const shown: ImportProgress[] = []
  player.store.watch(
    ({ importProgress }) => importProgress,
    (progress) => progress && shown.push(progress),
  )
  const state = player.store.get
  return {
    ...player,
    desktop,
    shown,
    state,
    /** What the operator sees of the cards. */
    cards: () => state().projects[0]!.tracks.map(({ title, status }) => `${title} ${status}`),
    /** Presses the import button, and lets the import run. */
    async import(seconds = 5) {
      void player.ops.requestImport()
      await player.advance(seconds)
    },
  }
}

test('batches become cards behind the selected one, checked and saved, while the count only grows', async () => {
  const { ops, cards, shown, state, desktop, ...player } = await setUp(
    ['a.wav b.wav', 'c.wav -', 'd.wav e.wav f.wav'],
    {},
    ['one', 'two'],
  )
  player.select('one')
  await player.import()
  expect(state().importBusy).toBe(false)
  expect(cards()).toEqual(['one', 'a', 'b', 'c', 'd', 'e', 'f', 'two'].map((name) => `${name} ready`))
  expect(state().errorNotice).toBe('lost.wav：无法读取')
  expect(state().selection.ids).toEqual([state().projects[0]!.tracks[1]!.id])
  expect(isLoadablePersistedState(desktop.saved)).toBe(true)
  expect(desktop.saved!.projects[0]!.tracks).toHaveLength(8)

  const counts = shown.map(({ done = 0, total = 0 }) => [done, total] as const)
  expect(counts.at(-1)).toEqual([7, 7])
  counts.reduce((before, next) => {
    expect(next[0]).toBeGreaterThanOrEqual(before[0])
    expect(next[1]).toBeGreaterThanOrEqual(before[1])
    return next
  })
})

test('an import of several batches leaves a sorted show sorted', async () => {
  const { state, store, cards, ...player } = await setUp(['b.wav', 'a.wav'])
  store.set({ projects: [{ ...state().projects[0]!, sortMode: 'name-asc' }] })
  await player.import()
  expect(cards()).toHaveLength(3)
  expect(state().projects[0]!.sortMode).toBe('name-asc')
})

test('a card that is selected while files come in stays the one to be played', async () => {
  let copied = () => {}
  const { state, cards, ...player } = await setUp(
    [],
    {
      'ombrixDesktop.selectAudioFiles': () =>
        new Promise((resolve) => {
          copied = () => resolve(answerOf(['a.wav'], 0))
        }),
    },
    ['one', 'two'],
  )
  await player.import()
  player.select('two')
  copied()
  await player.advance(5)
  expect([state().selection.ids, cards().length]).toEqual([['two'], 3])
})

test('a cancelled import keeps what is in, and is over only when its files are safe', async () => {
  const running: (() => void)[] = []
  const safe = [false, false, true]
  const { cards, state, ops, desktop, ...player } = await setUp(['a.wav b.wav c.wav', 'd.wav'], {
    'ombrixDesktop.inspectAudioAsset': () =>
      new Promise((resolve) => {
        const error = { code: 'import_canceled', message: '已取消音乐导入' } as const
        running.push(() => resolve(safe.length > 0 ? { ok: false, error } : CHECKED))
      }),
    'ombrixDesktop.cancelAudioImport': () => {
      for (const end of running.splice(0)) end()
      return { safeToContinue: safe.shift()! }
    },
  })
  await player.import()
  void ops.cancelCurrentImport()
  expect(state().importProgress).toMatchObject({ canceling: true, cancelConfirming: true })
  await player.advance(1)
  expect(state().importProgress).toMatchObject({ cancelConfirming: false, cancelPending: true })
  expect(state().importBusy).toBe(true)
  await ops.cancelCurrentImport()
  expect(state()).toMatchObject({
    importBusy: false,
    infoNotice: '已取消导入，已完成的音乐已保留',
    errorNotice: null,
  })
  expect(cards()).toEqual(['old ready', 'a checking', 'b checking', 'c checking'])
  expect(state().projects[0]!.tracks[1]).toMatchObject({ error: '导入已取消，可点击播放重新检查' })
  expect(desktop.saved!.projects[0]!.tracks).toHaveLength(4)
  expect(isLoadablePersistedState(desktop.saved)).toBe(true)

  // They are checked after all: until then, "next" and sequences would pass over them.
  for (let left = 3; left > 0; left--) {
    await player.advance(0.2)
    for (const end of running.splice(0)) end()
  }
  await player.advance(0.2)
  expect(cards()).toEqual(['old ready', 'a ready', 'b ready', 'c ready'])
})

function failingOnce() {
  let failed = false
  return () => {
    if (failed) return { ok: true, updatedAt: '' } as const
    failed = true
    throw new Error('ENOSPC')
  }
}

test.each<[string, Answers, string, number]>([
  [
    'the start is refused',
    { 'ombrixDesktop.beginAudioImport': () => Promise.reject(new Error('正在准备迁移，请稍候')) },
    '导入失败：正在准备迁移，请稍候',
    0,
  ],
  [
    'the next batch does not fit',
    { 'ombrixDesktop.nextAudioImportBatch': () => answerOf(['a.wav', 'b.wav', 'c.wav'], 2) },
    '导入批次信息不一致，已停止继续导入，请重试',
    1,
  ],
  [
    'the disk is full',
    { 'ombrixDesktop.saveState': failingOnce() },
    '已导入的音乐尚未保存，导入已暂停。请保留软件打开，检查磁盘空间和写入权限后重试保存',
    1,
  ],
  [
    'the next batch can not be copied',
    {
      'ombrixDesktop.nextAudioImportBatch': () =>
        ({ ok: false, error: { code: 'preparation_unavailable', message: '磁盘已满' } }) as const,
    },
    '磁盘已满',
    1,
  ],
])('when %s, that is told once, and the next import works', async (_name, answers, notice, arrived) => {
  const { cards, state, desktop, ...player } = await setUp(['a.wav', 'b.wav', 'c.wav'])
  desktop.answer(answers)
  await player.import()
  expect(state()).toMatchObject({ importBusy: false, errorNotice: notice, infoNotice: null })
  expect(cards()).toHaveLength(1 + arrived)

  desktop.answer({
    'ombrixDesktop.beginAudioImport': (start) => start,
    'ombrixDesktop.saveState': () => ({ ok: true, updatedAt: '' }),
    'ombrixDesktop.selectAudioFiles': () => answerOf(['z.wav'], 0),
  })
  await player.import()
  expect(cards().at(-1)).toBe('z ready')
  expect((await desktop.close()).ok).toBe(true)
})

test.each([
  ['show', '导入目标演出已移除，请重新选择演出后导入'],
  ['category', '导入目标分类已移除，请重新选择分类后导入'],
  ['lock', '演出已锁定或正在跟随，请解锁或退出跟随后重新导入'],
])('the %s that changed during the copying stops the import', async (what, notice) => {
  let copied = (_answer: AudioImportResult) => {}
  const { state, store, ...player } = await setUp([], {
    'ombrixDesktop.selectAudioFiles': () => new Promise((resolve) => (copied = resolve)),
  })
  await player.import()
  const [project] = state().projects
  const other = { ...testShow([]), id: 'other' }
  if (what === 'show') store.set({ projects: [other], activeProjectId: 'other' })
  if (what === 'category')
    store.set({
      projects: [{ ...project!, categories: other.categories.map((one) => ({ ...one, id: 'new' })) }],
    })
  if (what === 'lock') store.set({ showLocked: true })
  copied(answerOf(['a.wav'], 0))
  await player.advance(1)
  expect(state()).toMatchObject({ importBusy: false, errorNotice: notice })
  expect(state().projects[0]!.tracks.some(({ title }) => title === 'a')).toBe(false)
})

test('the import button works while a package dialog waits, put away', async () => {
  const { cards, packages, ...player } = await setUp(['a.wav'], {
    'ombrixDesktop.previewShowExport': () => ({
      ...{ projects: [], sections: [], availableSections: [], projectCount: 1, trackCount: 1 },
    }),
  })
  await packages.prepareShowExport()
  packages.setHidden(true)
  await player.import()
  expect(cards()).toEqual(['old ready', 'a ready'])
})

test('only files that are proven bad are named; the others are checked again', async () => {
  const codes = { 'a.wav': 'invalid_audio', 'b.wav': 'preparation_timeout' } as const
  const { cards, state, ...player } = await setUp(['a.wav b.wav'], {
    'ombrixDesktop.inspectAudioAsset': (id) => {
      const name = Object.keys(codes).find((file) => idOf(file) === id) as keyof typeof codes
      return { ok: false, error: { code: codes[name], message: '坏' } }
    },
  })
  await player.import()
  expect(cards()).toEqual(['old ready', 'a error', 'b ready'])
  expect(state().errorNotice).toBe('a.wav：坏')
})

test('a card whose file was damaged plays again once the same music has come in anew', async () => {
  const { cards, state, store, ...player } = await setUp(['a.wav'])
  const [project] = state().projects
  const [old] = project!.tracks as AudioTrack[]
  const damaged = { ...old!, mediaId: idOf('a.wav'), status: 'error', error: '坏', cueIn: 5 } as const
  store.set({ projects: [{ ...project!, tracks: [damaged] }] })
  await player.import()
  expect(cards()).toEqual(['old ready', 'a ready'])
  expect(player.card('old')).toMatchObject({ cueIn: 5, src: `/media/${idOf('a.wav')}` })
})

test('while many files are checked, the library is not written for each of them', async () => {
  let later = (_run: () => void) => {}
  const { cards, desktop, env, ...player } = await setUp(
    ['a.wav b.wav c.wav d.wav e.wav f.wav g.wav h.wav'],
    {
      'ombrixDesktop.inspectAudioAsset': () =>
        new Promise((resolve) =>
          later(() => resolve({ ok: false, error: { code: 'invalid_audio', message: '坏' } })),
        ),
    },
  )
  later = (run) => void env.timer(1000, run)
  const before = desktop.writes.length
  await player.import(4.5)
  expect(cards().at(-1)).toBe('h error')
  // At its beginning, on the way, at its end, and behind it.
  expect(desktop.writes.length - before).toBeLessThanOrEqual(4)
})

test('closing the window ends an import first', async () => {
  const { state, desktop, ...player } = await setUp([], {
    'ombrixDesktop.selectAudioFiles': () => new Promise(() => {}),
  })
  await player.import()
  const closing = desktop.close()
  desktop.answer({ 'ombrixDesktop.cancelAudioImport': () => ({ safeToContinue: false }) })
  await player.advance(1)
  expect(await closing).toEqual({ ok: false, message: '导入仍在安全结束，请稍后再次退出。' })
  expect(state().importBusy).toBe(true)
})

test('a song from a phone becomes a card only when it plays', async () => {
  const { ops, cards, state, ...player } = await setUp([])
  const run = ops.beginImportSession('checking')
  const target = { projectId: 'show', categoryId: 'category', scope: 'category', inboxItemId: '7' } as const
  const answer = { ...answerOf(['a.wav'], 0), batch: undefined }
  void ops.consumeImportResult(run, answer as never, target).then(() => ops.finishImportSession(run))
  await player.advance(0)
  expect(cards()).toEqual(['old ready'])
  await player.advance(1)
  expect(cards()).toEqual(['old ready', 'a ready'])
  expect(state()).toMatchObject({ importBusy: false, selection: { ids: [] } })
  expect(state().projects[0]!.tracks[1]!.id).toBe('inbox-7')
})
