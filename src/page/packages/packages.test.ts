import { expect, it } from 'vitest'
import { normalizeOutputFx } from '#shared/audio/output-fx'
import { DEFAULT_SHORTCUTS } from '#shared/keyboard/shortcuts'
import type { ShowExportContent, ShowExportPayload } from '#shared/packages/records'
import type { ImportedSettings, SectionId } from '#shared/packages/settings'
import { normalizeUiPreferences } from '#shared/preferences/ui-preferences'
import type { Project } from '#shared/show/records'
import { testRule } from '#shared/testing/schedule'
import type { Answers } from '../bridge/joined'
import { createTestDesktop } from '../testing/desktop'
import { go, type TestPlayer, testLibrary, testShow } from '../testing/player'

const media = (letter: string) => letter.repeat(64)
const cardOf = (name: string) => ({ name, mediaId: media(name[0]!), src: `/media/${media(name[0]!)}` })
const imported = (name: string, ...cards: string[]): Project => ({
  ...testShow(cards.map(cardOf)),
  id: `project-${name}-${cards.join()}`,
  name,
})

const PREVIEW = { projects: [], sections: [], availableSections: [], projectCount: 0, trackCount: 0 }

interface Importing {
  importedSettings?: ImportedSettings
  /** What the import takes. */
  wait?: () => Promise<void>
}

/** An import that takes until it is let go. */
function held() {
  let answer = () => {}
  const wait = () =>
    new Promise<void>((resolve) => {
      answer = resolve
    })
  return { wait, answer: () => answer() }
}

/** A player with one show, and a desktop half that has a package with these shows. */
async function open(
  shows: readonly Project[] = [],
  answers: Answers = {},
  { importedSettings = {}, wait = async () => {} }: Importing = {},
) {
  const library = testLibrary([{ ...testShow([cardOf('a')]), name: 'Gala' }])
  const desktop = createTestDesktop(library, {
    'ombrixDesktop.beginAudioImport': ({ requestId }) => ({ requestId }),
    'ombrixDesktop.finishAudioImport': () => ({ finished: true, canceled: false, pending: false }),
    'ombrixDesktop.cancelAudioImport': () => ({ safeToContinue: true }),
    'ombrixDesktop.cancelTransfer': () => ({ ended: true }),
    'ombrixDesktop.cancelShowImport': () => ({ canceled: true }),
    'ombrixDesktop.previewShowExport': () => PREVIEW,
    'ombrixDesktop.previewShowImport': () => ({
      ...PREVIEW,
      canceled: false,
      previewToken: 'token',
      fileName: 'a.ombrix',
      projects: shows.map(({ id, name }, index) => ({ index, id, name, trackCount: 1 })),
    }),
    'ombrixDesktop.importShow': async () => {
      await wait()
      return {
        canceled: false,
        projects: shows,
        project: shows[0]!,
        projectCount: shows.length,
        trackCount: shows.length,
        fileName: 'a.ombrix',
        importedSettings,
        appliedSections: [],
      }
    },
    ...answers,
  })
  const player = await go({ desktop: desktop.bridge })
  const { packages } = player
  return {
    ...player,
    desktop,
    names: () => player.store.get().projects.map(({ name }) => name),
    async import(settingsSections: readonly SectionId[] = []) {
      await packages.pickShowPackage()
      const done = packages.importCompleteShow({ projectIndices: shows.map((_, at) => at), settingsSections })
      await player.advance(3)
      return done
    },
  }
}

it('imported shows get free names, the first one opens, and its cards play once they are checked', async () => {
  const player = await open([imported('Gala', 'b'), imported('Gala', 'c')])
  await player.import()
  expect(player.names()).toEqual(['Gala', 'Gala 2', 'Gala 3'])
  expect(player.store.get()).toMatchObject({
    activeProjectId: 'project-Gala-b',
    selection: { primaryId: 'b' },
    infoNotice: '已恢复 2 个演出，共 2 首音乐',
  })
  await player.open('b')
  expect(player.store.get().playingId).toBe('b')
  await player.advance(1)
  expect(player.desktop.saved!.projects).toHaveLength(3)
})

/** Files that the desktop half checks one by one, as the test lets it. */
function slowChecks() {
  const asked: string[] = []
  const waiting: (() => void)[] = []
  const answers: Answers = {
    'ombrixDesktop.inspectAudioAsset': (id) => {
      asked.push(id[0]!)
      const asset = { duration: 180, formatLabel: 'WAV', waveform: [], cacheHit: true }
      const answer = {
        ok: true,
        asset: { ...asset, needsPreparation: false, needsSeekIndex: false },
      } as const
      if (id === media('a')) return answer
      return new Promise((resolve) => waiting.push(() => resolve(answer)))
    },
  }
  return { asked, waiting, answers }
}

it('a card that should play doesn’t wait for the others of its import, cancelled or not', async () => {
  const { asked, waiting, answers } = slowChecks()
  const player = await open([imported('New', 'b', 'c', 'd', 'e', 'f')], answers)
  const importing = player.import()
  await player.advance(1)
  await player.open('f')
  waiting.shift()!()
  await player.advance(1)
  expect(asked.join('')).toBe('abcf')
  waiting.pop()!()
  await player.advance(1)
  expect(player.store.get().playingId).toBe('f')

  await player.packages.cancelPackageTransfer()
  for (const finish of waiting.splice(0)) finish()
  await player.advance(1)
  await importing
  expect(player.store.get().infoNotice).toContain('已停止后续检查')
  expect(player.card('e').status).toBe('checking')
  await player.open('e')
  waiting.pop()!()
  await player.advance(1)
  expect(player.store.get().playingId).toBe('e')
})

const settings: ImportedSettings = {
  general: {
    uiPreferences: normalizeUiPreferences({ locale: 'en', theme: 'dark' }),
    shortcuts: { ...DEFAULT_SHORTCUTS, play: 'F5' },
    uiScale: 150,
    columns: 5,
    gridRows: 9,
  },
  outputFx: normalizeOutputFx({ enabled: true }),
}

it('settings of a package hold at once, but never while something sounds', async () => {
  const { wait, answer } = held()
  const { waiting, answers } = slowChecks()
  const player = await open([imported('New', 'b')], answers, { importedSettings: settings, wait })
  await player.open('a')
  await player.advance(1)
  await player.import(['general'])
  expect(player.packages.state.get().error).toContain('请先停止播放')
  await player.press('Escape')
  await player.advance(1)

  const importing = player.packages.importCompleteShow({ projectIndices: [0], settingsSections: ['general'] })
  await player.open('a')
  expect(player.store.get()).toMatchObject({
    playingId: null,
    infoNotice: '正在导入本机设置，请完成后播放。',
  })
  answer()
  await player.advance(1)
  // Its cards are still being checked.
  await player.open('a')
  expect(player.store.get().playingId).toBe('a')
  waiting.pop()!()
  await player.advance(1)
  await importing
  expect(player.env.preferences.get()).toMatchObject({ locale: 'en', theme: 'dark' })
  expect(player.store.get()).toMatchObject({
    uiScale: 150,
    columns: 5,
    gridRows: 3,
    shortcuts: { play: 'F5' },
  })
  expect(player.effects.outputFx.get().enabled).toBe(true)
})

it.each([
  ['locks the show', (player: Pick<TestPlayer, 'ops' | 'select'>) => player.ops.toggleShowLock()],
  ['selects a card', (player: Pick<TestPlayer, 'ops' | 'select'>) => player.select('a')],
])('who %s during an import keeps the show open', async (_, act) => {
  const { wait, answer } = held()
  const player = await open([imported('New', 'b')], {}, { wait })
  await player.packages.pickShowPackage()
  const importing = player.packages.importCompleteShow({ projectIndices: [0], settingsSections: [] })
  await act(player)
  answer()
  await player.advance(3)
  await importing
  expect(player.names()).toEqual(['Gala', 'New'])
  expect(player.store.get().activeProjectId).toBe('show')
})

it('a refused import comes back with its reason and what was chosen, and what the operator cancels is no failure', async () => {
  let refuse = (_: Error) => {}
  const player = await open([imported('New', 'b')], {
    'ombrixDesktop.importShow': () =>
      new Promise((_, reject) => {
        refuse = reject
      }),
  })
  const importing = player.import(['loudness'])
  await player.advance(0)
  refuse(new Error('磁盘可用空间不足，请释放空间后重试'))
  await importing
  expect(player.packages.state.get()).toMatchObject({
    mode: 'import',
    error: '磁盘可用空间不足，请释放空间后重试',
    preview: { selection: { projectIndices: [0], settingsSections: ['loudness'] } },
  })

  const again = player.import()
  await player.advance(0)
  const canceling = player.packages.cancelPackageTransfer()
  refuse(new Error('任务已取消'))
  await Promise.all([again, canceling])
  expect(player.packages.state.get()).toMatchObject({ mode: null, error: '', work: null })
  expect(player.store.get().errorNotice).toBe(null)
  expect(player.names()).toEqual(['Gala'])
})

it.each([
  [false, true, [false, true]],
  [true, false, [true, false]],
  [false, false, [true, true]],
])(
  'plans that were switched off (here %s, in the package %s) start no music after an import',
  async (here, there, on) => {
    const plans = (enabled: boolean, id: string) => ({
      enabled,
      rules: [testRule({ id, projectId: 'show', categoryId: 'category', trackId: 'a' })],
    })
    const player = await open(
      [imported('New', 'b')],
      { 'ombrixProSettings.get': (key) => (key === 'schedule' ? plans(here, 'own') : null) },
      { importedSettings: { schedule: plans(there, 'new') } },
    )
    await player.import(['schedule'])
    await player.advance(1)
    const { enabled, rules } = player.schedule.plans.get().value
    expect([enabled, rules.map((rule) => rule.enabled)]).toEqual([here || there, on])
  },
)

it('what is exported is the library as it was when the dialog opened', async () => {
  const sent: ShowExportPayload[] = []
  const player = await open([], {
    'ombrixDesktop.exportShow': (payload) => {
      sent.push(payload)
      return { canceled: false, filePath: '/a', bytes: 1, projectCount: 1, trackCount: 1 }
    },
  })
  await player.packages.prepareShowExport()
  player.ops.patchTrack('a', { note: 'later' })
  for (const projectIndices of [[], [0, 0], [1]]) {
    await player.packages.exportActiveShow({ projectIndices, settingsSections: [] })
    expect(player.packages.state.get().error).not.toBe('')
  }
  await player.packages.exportActiveShow({ projectIndices: [0], settingsSections: [] })
  const { projects, general }: ShowExportContent = JSON.parse(sent[0]!.json)
  expect(projects[0]!.tracks[0]!.note).toBeUndefined()
  expect(general).toMatchObject({ uiScale: 100, columns: 3 })
  expect(player.store.get().infoNotice).toBe('已完整导出 1 个演出，共 1 首音乐')
})

it('a music folder that was not written brings back its dialog and its choices', async () => {
  const answers = [{ canceled: true } as const]
  const player = await open([], {
    'ombrixDesktop.exportMusicFolder': () => {
      const answer = answers.pop()
      if (!answer) throw new Error('导出磁盘剩余空间不足，请释放空间或更换磁盘')
      return answer
    },
  })
  await player.packages.prepareShowExport()
  for (const error of ['', '音乐文件夹导出失败：导出磁盘剩余空间不足，请释放空间或更换磁盘']) {
    await player.packages.exportMusicFolder({ folderName: 'Songs', audioMode: 'both' }, [0])
    expect(player.packages.state.get()).toMatchObject({
      ...{ mode: 'export', error, folderDraft: { folderName: 'Songs', projectIndices: [0] } },
    })
  }
})

it('a closing window ends its transfer first', async () => {
  const asked: string[] = []
  const player = await open([], {
    'ombrixDesktop.exportShow': ({ transferId }) =>
      new Promise((_, reject) => {
        player.desktop.answer({
          'ombrixDesktop.cancelTransfer': (id) => {
            asked.push(id === transferId ? 'own' : 'other')
            reject(new Error('任务已取消'))
            return { ended: true }
          },
        })
      }),
  })
  await player.packages.prepareShowExport()
  void player.packages.exportActiveShow({ projectIndices: [0], settingsSections: [] })
  await player.advance(0)
  expect(await player.desktop.close()).toEqual({ ok: true })
  expect(asked).toEqual(['own'])
  expect(player.store.get()).toMatchObject({ infoNotice: null, errorNotice: null })
})
