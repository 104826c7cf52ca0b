// @vitest-environment jsdom
import { act, lazy } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Feature } from './features'
import { defaults, setUiPreferences } from './preferences/store'
import { SupportDialog } from './settings/support-dialog'
import { ProFooterShortcuts } from './shell/footer/feature-row'
import { createPage } from './testing/draw'
import { go, type TestPlayer } from './testing/player'

let page: ReturnType<typeof createPage>
let player: TestPlayer
let opened: number
let loaded: number

const FEATURES: readonly Feature[] = [
  {
    ...{ id: 'board', label: 'Board', title: 'Boards', detail: 'one more window' },
    useOn: () => false,
    open({ ops }) {
      opened += 1
      ops.closeSupport()
    },
  },
  {
    ...{ id: 'schedule', label: 'Plan', title: 'Plans', detail: 'every day' },
    useOn: () => true,
    beside: () => <i>in 5 minutes</i>,
    panel: lazy(async () => {
      loaded += 1
      return { default: () => <h2>The plans</h2> }
    }),
  },
]

const keep = (board: boolean, schedule: boolean) =>
  act(async () => setUiPreferences({ footerShortcuts: { ...defaults.footerShortcuts, board, schedule } }))

beforeEach(async () => {
  opened = 0
  loaded = 0
  player = await go()
  page = createPage(player)
  await keep(true, true)
  await page.draw(
    <>
      <ProFooterShortcuts features={FEATURES} />
      <SupportDialog features={FEATURES} />
    </>,
  )
})
afterEach(async () => {
  await page.end()
  player.scope.dispose()
  setUiPreferences(defaults)
})

const press = (place: string, name: string) =>
  act(async () => {
    const buttons = [...document.querySelectorAll<HTMLElement>(`${place} button`)]
    buttons.find((button) => button.textContent!.startsWith(name))!.click()
    await player.advance(0.1)
  })
const shown = () => [
  document.querySelector('[aria-current]')?.textContent ?? '',
  document.querySelector('.settings-content')!.textContent,
]

test('a feature opens from footer and function menu alike, and its panel is loaded when it is first opened', async () => {
  await press('.settings-nav', '通用设置')
  expect(shown()[0]).toContain('通用设置')
  expect(loaded).toBe(0)
  await press('.feature-row', 'Plan')
  expect(shown()).toEqual(['Plansevery day', 'The plans'])
  await press('.settings-nav', '通用设置')
  await press('.settings-nav', 'Plans')
  expect([...shown(), loaded]).toEqual(['Plansevery day', 'The plans', 1])
  await press('.settings-nav', 'Boards')
  await press('.feature-row', 'Board')
  expect([opened, player.store.get().settingsTab]).toEqual([2, null])
})

test('hidden in the footer, a feature leaves what it always shows', async () => {
  const row = () => document.querySelector('.feature-row')!.textContent
  expect(row()).toBe('PROBoardPlanin 5 minutes')
  expect(document.querySelector('.feature .on')!.textContent).toBe('Plan')
  await keep(false, false)
  expect(row()).toBe('in 5 minutes')
})
