// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, expect, test } from 'vitest'
import type { LyricsImportResult } from '#shared/lyrics/import'
import type { LyricsDocument } from '#shared/lyrics/records'
import { lyrics } from '#shared/testing/lyrics'
import { createTestDesktop } from '../../testing/desktop'
import { createPage } from '../../testing/draw'
import { go, type TestPlayer, testLibrary, testShow } from '../../testing/player'
import { ProLyricsSettings } from './lyrics-settings'

let page: ReturnType<typeof createPage>
let player: TestPlayer
afterEach(async () => {
  await page.end()
  player.scope.dispose()
})

interface Stored {
  entries?: LyricsDocument[]
  /** What the desktop half reads when LRC files are imported. */
  imported?: Partial<LyricsImportResult>
  /** Nothing can be saved. */
  full?: boolean
}

async function open({ entries = [], imported, full = false }: Stored = {}) {
  const cards = [
    { name: 'Sunny' },
    { name: 'Sunny (Live)' },
    { name: 'Twin' },
    { name: 'Old', lyrics: lyrics('old') },
  ]
  const { bridge } = createTestDesktop(
    testLibrary([testShow(cards), testShow([{ name: 'Other' }], { id: 'two' })]),
    {
      'ombrixProSettings.get': (key) =>
        key === 'lyrics' ? ({ version: 1, enabled: false, entries } as never) : null,
      'ombrixProSettings.set': () => {
        if (full) throw new Error('disk full')
        return { ok: true }
      },
      'ombrixOnlineLyrics.history': () => null,
      'ombrixLyricsImport.begin': () => ({
        ...{ mode: 'native', canceled: false, entries: [], failures: [], failed: 0 },
        ...imported,
      }),
    },
  )
  player = await go({ desktop: bridge })
  page = createPage(player)
  await page.draw(<ProLyricsSettings />)
}

const settle = () => act(() => player.advance(0.1))
const text = (selector: string) => document.querySelector(selector)?.textContent ?? ''
const control = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, input, select')].find(
    (one) => one.getAttribute('aria-label') === name || one.textContent === name,
  )!
async function press(name: string) {
  await act(async () => control(name).click())
  await settle()
}
async function fill(field: Element, value: string) {
  await act(async () => {
    // React notices only what the element's own setter is told.
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, value)
    field.dispatchEvent(new Event(field.tagName === 'SELECT' ? 'change' : 'input', { bubbles: true }))
  })
  await settle()
}
const songs = () =>
  [...document.querySelectorAll('.lyrics-songs .place > .cut')].map((row) => row.firstChild!.textContent)
const select = (name: string) =>
  act(async () => {
    const rows = [...document.querySelectorAll<HTMLElement>('.lyrics-songs .place')]
    rows.find((row) => row.textContent!.startsWith(name))!.click()
  })

test('imported files find their songs; twins wait, and failures are named and counted', async () => {
  await open({
    imported: {
      entries: ['Sunny', 'Twin', '01 Twin'].map((name, at) =>
        lyrics(`new${at}`, { fileName: `${name}.lrc` }),
      ),
      failures: [
        { name: '本次导入', message: '文件夹内容过多，请选择更具体的歌词文件夹分批导入' },
        ...['a', 'b', 'c'].map((name) => ({ name: `${name}.lrc`, message: '歌词文件为空' })),
      ],
      failed: 500,
    },
  })
  await press('导入 LRC')
  expect(text('[role="status"]')).toBe(
    '已读取 3 份歌词。本次新增关联 1 首。全部演出累计已关联 2 首，未关联 3 首。其中 1 首有多个候选，请手动确认。',
  )
  expect(text('[role="alert"]')).toBe(
    '500 份歌词未导入：本次导入：文件夹内容过多，请选择更具体的歌词文件夹分批导入；a.lrc：歌词文件为空；b.lrc：歌词文件为空',
  )
  expect(player.card('Sunny').lyrics).toMatchObject({ id: 'new0', match: 'auto' })
})

test('an import that found nothing says just that, until something else goes wrong', async () => {
  await open({ full: true, imported: { failures: [{ message: '所选内容中没有 LRC 歌词文件' }] } })
  await press('导入 LRC')
  expect(text('[role="alert"]')).toBe('所选内容中没有 LRC 歌词文件')
  await press('开启歌词')
  expect(text('[role="alert"]')).toBe('disk full')
})

test('a song gets other words by hand, its own timing, and loses both', async () => {
  await open({ entries: [lyrics('choice')] })
  await select('Twin')
  const list = document.querySelector<HTMLSelectElement>('.lyrics-song select')!
  await act(async () => list.focus())
  await fill(list, 'choice')
  const own = () => player.card('Twin').lyrics
  expect(own()).toMatchObject({ id: 'choice', match: 'manual', offsetMs: 0 })
  await press('歌词延后 0.1 秒')
  expect(own()?.offsetMs).toBe(100)
  for (const [typed, offsetMs] of [
    ['200', 120000],
    ['', 120000],
    ['-0.25', -250],
  ] as const) {
    const field = control('歌词偏移秒数')
    await act(async () => field.focus())
    await fill(field, typed)
    await act(async () => field.blur())
    expect(own()?.offsetMs).toBe(offsetMs)
  }
  await press('解除这首歌的关联')
  expect(own()).toBeUndefined()
})

test('the list begins with what the main window shows, and finds songs by every name', async () => {
  await open()
  expect(songs()).toEqual(['Sunny', 'Sunny (Live)', 'Twin', 'Old'])
  await fill(control('歌词关联状态'), 'matched')
  expect(songs()).toEqual(['Old'])
  await fill(control('歌词关联状态'), 'unmatched')
  await fill(control('搜索音乐'), ' LIVE ')
  expect(songs()).toEqual(['Sunny (Live)'])
  await fill(control('搜索音乐'), ' ')
  await fill(control('歌词匹配演出'), 'two')
  expect(songs()).toEqual(['Other'])
  const { projects } = player.store.get()
  await act(async () => player.store.set({ projects: projects.filter(({ id }) => id !== 'two') }))
  await settle()
  expect(songs()).toEqual(['Sunny', 'Sunny (Live)', 'Twin'])
})

test('all links are cleared after a question, and the show lock holds everything that writes', async () => {
  await open({ entries: [lyrics('choice')] })
  await press('清除所有关联')
  expect(text('.dialog')).toContain('将清除全部演出中 1 首音乐的歌词关联和时间微调。')
  await press('确认清除关联')
  expect([player.card('Old').lyrics, text('[role="status"]')]).toEqual([
    undefined,
    '已清除 1 首音乐的歌词关联，音乐与歌词库文件均已保留。',
  ])
  await act(async () => player.ops.toggleShowLock())
  await settle()
  expect(text('.warning')).toBe('请先解除演出锁或退出跟随，再修改歌词关联。')
  const writing = ['导入 LRC', '自动匹配未关联音乐', '清除所有关联', '开启歌词']
  const list = document.querySelector('.lyrics-song select')
  expect([...writing.map(control), list].filter((one) => !one?.matches(':disabled'))).toEqual([])
})
