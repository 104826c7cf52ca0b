// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { ProWindowView } from '../../windows/pro-window'
import type { Screens } from '../../windows/screens'
import { freeScreen, keepOwnScreen } from './own-screen'

const screenAt = (availLeft: number) => Object.assign(new EventTarget(), { availLeft, availTop: 0 })
const [mine, stage] = [screenAt(0), screenAt(1600)]

test.each([
  ['before', ['list', 'board'] as const],
  ['after', ['board', 'list'] as const],
])(
  'a board whose screen is pulled out leaves the operator’s free, told %s the system has moved it',
  (_, order) => {
    const calls: unknown[] = []
    const page = Object.assign(document.implementation.createHTMLDocument(), { fullscreenElement: null })
    const own = screenAt(1600)
    const board = { document: page, screen: own, moveTo: (left: number) => calls.push(left) }
    const all = Object.assign(new EventTarget(), { screens: [mine, stage], currentScreen: mine })
    vi.stubGlobal('ombrixProWindows', { command: async (_id: string, action: string) => calls.push(action) })
    vi.stubGlobal('ombrixDesktop', { focusWindow: async () => calls.push('keys to the operator') })
    const fill = (on: boolean) => {
      page.documentElement.dataset.proWindowFullscreen = String(on)
    }
    const tell = {
      list(screens: typeof all.screens) {
        all.screens = screens
        all.dispatchEvent(new Event('screenschange'))
      },
      board(screens: typeof all.screens) {
        own.availLeft = screens.at(-1)!.availLeft
        own.dispatchEvent(new Event('change'))
      },
    }
    const view = { window: board } as unknown as ProWindowView
    keepOwnScreen(view, all as unknown as Screens, () => [view])

    fill(true)
    tell.board([mine, stage])
    for (const name of order) tell[name]([mine])
    fill(false)
    tell.list([mine, stage])
    expect(calls.splice(0)).toEqual(['minimise', 1600, 'fullscreen'])
    fill(true)
    tell.board([mine, stage])
    expect(calls).toEqual(['keys to the operator'])
  },
)

test('a board opens on a screen without one, and never over another board', () => {
  const all = { screens: [mine, stage], currentScreen: mine } as unknown as Screens
  const board = (screen: typeof stage) => ({ window: { screen } }) as unknown as ProWindowView
  expect([[], [board(mine!)], [board(stage!)]].map((boards) => freeScreen(all, boards))).toEqual([
    stage,
    stage,
    undefined,
  ])
})
