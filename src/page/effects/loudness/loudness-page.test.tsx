// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestDesktop } from '../../testing/desktop'
import { createPage } from '../../testing/draw'
import { go, type TestPlayer, testLibrary, testShow } from '../../testing/player'
import { LoudnessAtWork } from './at-work'
import { LoudnessPage } from './loudness-page'

/**
 * Set anew for each test, together with `player` and `measured`; the helpers below read them when
 * they are called.
 */
let page: ReturnType<typeof createPage>
let player: TestPlayer
/** Ends the measurement that runs. */
let measured: () => void

beforeEach(async () => {
  // jsdom has neither this nor `scrollIntoView`, which the feedback line calls as soon as it is
  // drawn.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  Element.prototype.scrollIntoView = () => {}
  const cards = ['a', 'b', 'c'].map((name) => ({ name, mediaId: name.repeat(64), src: `/media/${name}` }))
  const loud = { integratedLufs: -12, truePeakDb: -1, loudnessRange: 3 }
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixProAudio.analyze': () =>
      new Promise((resolve) => {
        // The promise stays open until a test calls `measured`, so that the running state can be
        // looked at. Another analysis replaces the function, which then ends only the newest one.
        measured = () => resolve(loud)
      }),
  })
  player = await go({ desktop: desktop.bridge })
  page = createPage(player)
  await page.draw(<LoudnessPage />)
})
afterEach(async () => {
  await page.end()
  player.scope.dispose()
  vi.unstubAllGlobals()
})

const scan = () => document.querySelector('[aria-label="处理范围"]')!
const told = () => scan().querySelector('.loudness-feedback')?.textContent ?? ''
/**
 * Runs the action and moves the player on inside `act`, so that the effects and renders that
 * follow are done before anything is expected.
 */
const settle = (happen: () => unknown) =>
  act(async () => {
    happen()
    await player.advance(0.1)
  })
const press = (name: string) =>
  settle(() =>
    [...document.querySelectorAll('button')].find((button) => button.textContent === name)!.click(),
  )
const choose = (value: string) =>
  settle(() => {
    const list = scan().querySelector('select')!
    // Setting the value alone tells React nothing; it listens further up the tree, so the event
    // has to bubble.
    list.value = value
    list.dispatchEvent(new Event('change', { bubbles: true }))
  })

test('a result stands beside the cards that it is about, and never comes back once others were chosen', async () => {
  player.select('a')
  await choose('selected')
  await press('检测所选范围')
  expect(told()).toContain('范围检测 1 / 1 · a')
  // The measurement goes on with the card it started with, while the page now shows two others.
  await settle(() => player.select('b', 'c'))
  expect(told()).toContain('正在处理开始时选定的 1 首歌曲')
  // The result is about a, so nothing is told while b and c are selected; it appears when a is
  // selected again.
  await settle(measured)
  expect(told()).toBe('')
  await settle(() => player.select('a'))
  expect(told()).toContain('范围检测完成')

  // Going through another scope dismisses the result for good. The measurement itself is kept on
  // the card, so the summary still counts one success.
  await choose('library')
  await choose('selected')
  expect(told()).toBe('')
  expect(scan().textContent).toContain('1检测成功')
})

test('a plan needs every card measured, and rests while the show is locked', async () => {
  player.select('a')
  await choose('selected')
  await press('检测所选范围')
  await settle(measured)
  const apply = () =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent!.startsWith('应用到'))!
  expect([apply().textContent, apply().disabled]).toEqual(['应用到 1 首', false])
  // b has no measurement, so there is no plan for the pair: the button counts 0 cards, although a
  // alone was enough before.
  await settle(() => player.select('a', 'b'))
  expect([apply().textContent, apply().disabled]).toEqual(['应用到 0 首', true])
  await settle(() => player.select('a'))
  await settle(() => player.store.set({ showLocked: true }))
  expect(apply().disabled).toBe(true)
  expect(document.querySelector('[data-state=warning]')!.textContent).toBe('请先解除演出锁和时间码跟随。')
})

test('whoever left the page while it measures finds the way back', async () => {
  player.select('a')
  await choose('selected')
  await press('检测所选范围')
  // Takes the place of the page. The operation belongs to the player, so it keeps running without
  // the page that started it.
  await page.draw(<LoudnessAtWork />)
  await press('正在处理…')
  expect(player.store.get().settingsTab).toBe('loudness')
  await settle(measured)
  expect(document.querySelector('button')).toBe(null)
})
