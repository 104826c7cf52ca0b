/*
 * Drives several stage boards beside the main window of one running player: their look and stored
 * sizes, their layout when small, notices and cue notes, a running order in its own window, and
 * their clocks during playback. The tests build on each other. The first leaves two boards open
 * that the third picks up and closes, and the song fired there still plays in the fourth. Songs,
 * notes and the lyrics setting are written into the player's folder before it starts.
 */
import { mkdir, rmdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TrackLyrics } from '../../src/shared/lyrics/records'
import { note } from '../../src/shared/testing/cards'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'
import { resizeWindow } from '../harness/window-size'

/**
 * The songs last 90 seconds, so the second line begins exactly halfway. The last test relies on
 * this.
 */
const LYRICS: TrackLyrics = {
  version: 1,
  id: 'lrc-first',
  fileName: 'first.lrc',
  offsetMs: 0,
  match: 'auto',
  lines: [
    { time: 0, text: 'Lights go up' },
    { time: 45, text: 'Sing it to the last row' },
    { time: 80, text: 'Good night' },
  ],
}

/**
 * The words go into both `noteText` and `noteRuns`, so that the plain and the styled form agree.
 * `more` comes last and may replace any field.
 */
const text = (id: string, slot: number, noteText: string, more: object = {}) =>
  note(id, { categoryId: 'category', slot, noteText, noteRuns: [{ text: noteText }], ...more } as object)

let app: PlayerApp
beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  // The songs take slots 0 and 2 and the notes 1 and 3, so `curtain` follows `first`. Their
  // pitches, 400 and 600 Hz, tell by ear which one plays.
  const cards = ['first', 'second'].map((name, at) => ({
    name,
    hertz: 400 + 200 * at,
    seconds: 90,
    slot: at * 2,
    lyrics: LYRICS,
  }))
  // Ninety lines, so that the sheet has something to scroll.
  const order = Array.from({ length: 90 }, (_, at) => `${at + 1}. Choir`).join('\n')
  await prepareShow(app.folder, cards, {
    tracks: [
      text('curtain', 1, 'Curtain, please', { stageAssistantAutoSend: true }),
      text('evening', 3, order, { kind: 'program', programName: 'Evening' }),
    ],
  })
  await writeFile(
    join(app.folder, 'pro-settings-lyrics.json'),
    JSON.stringify({ version: 1, enabled: true, entries: [] }),
  )
  await open()
})
afterAll(() => app?.end())

async function open(): Promise<void> {
  await app.open()
  await ready()
}
/**
 * Also needed after a reload of the page, when the player itself hasn't been started anew.
 */
async function ready(): Promise<void> {
  await app.page.locator('[data-startup-splash]').waitFor({ state: 'detached' })
  await app.page.locator('[data-track-id=first]:not(.checking)').waitFor()
}

/** Opens one more board from the clock. */
async function openBoard(): Promise<Page> {
  // Waiting begins before the double click; a window that opens quickly would otherwise be missed.
  const opened = app.page.context().waitForEvent('page')
  await app.page.locator('.stage-clock').dblclick()
  const board = await opened
  await board.locator('.board').waitFor()
  return board
}

const press = (board: Page, name: string | RegExp) =>
  board.locator('.board-header').getByRole('button', { name }).click()
/**
 * Waits until the menu is really gone, so the next press on the header doesn't meet it half
 * closed.
 */
async function choose(board: Page, run: (menu: ReturnType<Page['locator']>) => Promise<unknown>) {
  await press(board, /^显示/)
  await run(board.locator('.board-display-menu'))
  await board.keyboard.press('Escape')
  await board.locator('.board-display-menu').waitFor({ state: 'detached' })
}
const says = (board: Page, words: string) => board.getByText(words, { exact: true }).first().waitFor()
const digits = (page: Page) => page.locator('.board .digits').first().textContent()
const zoom = (board: Page) => board.locator('.board').evaluate((element) => element.style.zoom)

test('a board follows theme and language, and its sizes outlive a full disk, a reload and a kill', async () => {
  const { page } = app
  // Opened one after the other, since the order decides which is number 1 and which number 2.
  let [first, second] = [await openBoard(), await openBoard()]
  // The second board chooses a look of its own. When the main window turns dark, only the first
  // follows, while the language changes on both.
  await choose(second, (menu) => menu.getByLabel('看板外观').selectOption('graphite'))
  const dress = async (locale: string, theme: string) => {
    await page.locator('.panel-foot .place').click()
    await page.locator('.ui-preferences select').first().selectOption(locale)
    await page.locator('.ui-preferences select').nth(1).selectOption(theme)
    await app.press('Escape')
  }
  await dress('en', 'dark')
  await says(first, 'Current track')
  const themes = () =>
    Promise.all([first, second].map((board) => board.locator('html').getAttribute('data-theme')))
  await expect
    .poll(async () => [await second.title(), ...(await themes())])
    .toEqual(['Stage display 2 · Ombrixlive PRO', 'dark', 'graphite'])
  // The labels used from here on are Chinese again.
  await dress('zh', 'light')

  const resize = (board: Page) =>
    choose(board, async (menu) => {
      await menu.getByRole('button', { name: /^界面缩放/ }).click()
      // One key press is one step of 0.05: from 1 to 1.05, and later to 1.1.
      await board.getByRole('slider', { name: '界面缩放' }).press('ArrowRight')
    })
  // A folder in its place keeps the file from being written, as a full disk does.
  const file = join(app.folder, 'pro-settings-monitorDisplay.json')
  await mkdir(file)
  await resize(second)
  await says(second, '监控显示设置未保存，请检查磁盘空间或权限后重试。')
  await rmdir(file)
  // With the folder gone, saving works again. After the reload both boards stand at 1.05, although
  // the second one's own save had failed.
  await resize(first)
  await first.locator('.board-error').waitFor({ state: 'detached' })

  await page.reload()
  await ready()
  ;[first, second] = [await openBoard(), await openBoard()]
  await expect
    .poll(() => Promise.all([first, second].map(zoom)), { timeout: 10_000 })
    .toEqual(['1.05', '1.05'])
  await resize(second)
  await until('the file', async () => (await zoom(second)) === '1.1')
  await app.kill()
  await open()
  ;[first, second] = [await openBoard(), await openBoard()]
  // Different values show that each board gets back its own size, not one shared by all.
  await expect.poll(() => Promise.all([first, second].map(zoom))).toEqual(['1.05', '1.1'])
})

test('however large a small board is drawn, all its buttons are in reach, and the running order grows with it', async () => {
  const board = await openBoard()
  await resizeWindow(board, 720, 540)
  const scale = (key: string) =>
    choose(board, async (menu) => {
      await menu.getByRole('button', { name: /^界面缩放/ }).click()
      await board.getByRole('slider', { name: '界面缩放' }).press(key)
    })
  await scale('End')
  // Collects the names of buttons that stick out of the window, so a failure tells which ones they
  // are.
  const outside = await board.locator('.board-header button').evaluateAll((buttons) =>
    buttons.flatMap((button) => {
      const { left, right, bottom } = button.getBoundingClientRect()
      return left >= 0 && right <= innerWidth && bottom <= innerHeight ? [] : button.ariaLabel
    }),
  )
  expect(outside).toEqual([])
  await press(board, '节目单')
  const { width } = (await board.locator('.monitor-programs').boundingBox())!
  const zoom = await board.locator('.monitor-programs').evaluate((sheet) => sheet.currentCSSZoom)
  // `currentCSSZoom` includes the zoom of the elements around it. The sheet is drawn at twice its
  // size and is still exactly as wide as the window.
  expect([width, zoom]).toEqual([720, 2])
  await board.keyboard.press('Escape')
  // Sizes outlast their board, so the largest one isn't left for a board that opens here later.
  await scale('Home')
  await board.close()
})

test('notices and notes reach every board, and a board that fails comes back', async () => {
  const { page } = app
  // These are the two boards that the first test left open; the one from the test before has
  // closed itself.
  const boards = app.pages.filter((other) => other !== page)
  const [first, second] = boards as [Page, Page]
  const send = async (board: Page) => {
    await press(board, '发送通知')
    await board.locator('.notice-editor textarea').fill('Five minutes')
    await board.locator('.notice-editor .primary').click()
  }
  await page.locator('[data-track-id=first]').click()
  const { x, y } = (await page.locator('.cue-grip.in > span').boundingBox())!
  await page.mouse.move(x + 10, y + 8)
  // The grip stays held while the notice is sent from a board. The drag up to `x + 100` counts;
  // the later one to `x + 200` must change nothing.
  await page.mouse.down()
  await page.mouse.move(x + 100, y + 8, { steps: 4 })
  const range = await page.locator('.range-values').textContent()
  await send(first)
  for (const view of app.pages) await says(view, 'Five minutes')
  // It covers the waveform, and the hand that moved IN there holds nothing any more.
  await page.mouse.move(x + 200, y + 8, { steps: 4 })
  await page.mouse.up()
  expect(await page.locator('.range-values').textContent()).toBe(range)
  // Putting the notice away on one board leaves it standing in the main window.
  await first.getByRole('button', { name: '收起' }).click()
  await first.getByText('Five minutes').waitFor({ state: 'detached' })
  await says(page, 'Five minutes')
  // Sent once more, the same words are new to everybody.
  await send(second)
  await says(first, 'Five minutes')

  await press(second, '提示卡')
  await app.click('开场')
  // Nobody sends the note by hand. It follows `first` and is marked with `stageAssistantAutoSend`,
  // so firing the song brings it to the board.
  await app.fire('first')
  await says(second, 'Curtain, please')
  await page.locator('.assistant-feedback').getByRole('button', { name: '弹出' }).click()
  const assistants = await app.window('等待台助确认')
  await assistants.getByRole('button', { name: '撤回' }).click()
  await says(assistants, '当前没有台助提示')
  // Taken back in the assistants' window, the note leaves the board too.
  await second.locator('.stage-cue').waitFor({ state: 'detached' })

  // Something else has taken its elements away.
  await first.locator('.board-main').evaluate((area) => area.replaceChildren())
  // Switching the view makes the board draw into the emptied area and fail. Only this board may
  // show the message; the other keeps its song.
  await press(first, '歌词')
  await says(first, '多端看板暂时无法显示')
  await says(second, 'first')
  await first.getByRole('button', { name: '重试此区域' }).click()
  await says(first, 'first')
  await says(page, 'Five minutes')
  // The tests that follow start with the main window alone.
  for (const view of app.pages) if (view !== page) await view.close()
})

test('a running order scrolls on in a window of its own, and a locked show only reads it', async () => {
  const { page } = app
  await app.click('演出锁')
  await page.locator('[data-track-id=evening]').dblclick()
  await says(page, '只读查看')
  expect(await page.locator('.program-sheet [data-note-editor]').isDisabled()).toBe(true)
  await app.click('自动滚动')
  await app.click('弹出窗口')
  const sheet = await app.window('收回主窗口')
  const field = sheet.locator('[data-note-editor]')
  const scrolled = () => field.evaluate(({ scrollTop }) => scrollTop)
  // Nobody scrolls here, so a growing `scrollTop` shows that the scrolling went on in the new
  // window.
  await expect.poll(scrolled, { timeout: 10_000 }).toBeGreaterThan(5)
  // The window goes before the key is let go; one that has just opened may miss the first press.
  await until('the window to close', async () => {
    await sheet.keyboard.press('Escape').catch(() => {})
    await sleep(500)
    return sheet.isClosed()
  })
  // Escape closed the sheet only; the song fired in the test before still plays.
  await page.locator('.stage-state.playing').waitFor()
})

test('three boards show what plays, also while the main window is minimised, and nobody hears them', async () => {
  const { page } = app
  await app.fire('first')
  await page.locator('.stage-state.playing').waitFor()
  // Not awaited yet: the boards open, go full screen and change view while the sound is being
  // recorded.
  const recording = app.heard('main', 4)
  const boards = [await openBoard(), await openBoard(), await openBoard()] as const
  await press(boards[1], '全屏')
  await boards[1].locator('[data-pro-window-fullscreen=true]').waitFor()
  await press(boards[2], '歌词')
  await says(boards[2], 'Lights go up')
  await resizeWindow(boards[0], 720, 540)
  const heard = await recording
  // Eight pieces of half a second each have to stay within 5 Hz of 400, so a short disturbance
  // can't hide in an average over the whole recording.
  for (let at = 0; at < 4; at += 0.5) expect(heard.pitch(at, at + 0.5)).toBeCloseTo(400, -1)

  const wave = (await page.locator('.stage-wave-shell').boundingBox())!
  // The middle of a 90 second song is at 45 seconds, where the second line of the lyrics begins.
  await page.mouse.dblclick(wave.x + wave.width / 2, wave.y + wave.height / 2)
  await says(boards[2], 'Sing it to the last row')
  const mainClock = () => page.locator('.stage-clock').textContent()
  // The clocks are read one by one while time runs on, so a single reading may fall on both sides
  // of a change. It is repeated until all agree.
  await until('boards and main window to agree', async () => {
    const [time, ...shown] = await Promise.all([mainClock(), ...boards.map(digits)])
    return shown.every((figures) => time?.includes(figures!))
  })

  await app.minimise()
  await app.press('PageDown')
  for (const board of boards) await says(board, 'second')
  const before = await digits(boards[0])
  // Changing digits prove that the boards keep running and don't just show the last state from
  // before the window was minimised.
  await until('the clock to go on', async () => (await digits(boards[0])) !== before)

  // Keys belong to the board: Escape leaves full screen there, and the music plays on.
  for (const key of ['PageUp', 'Space', 'Escape']) await boards[1].keyboard.press(key)
  await boards[1].locator('[data-pro-window-fullscreen=false]').waitFor()
  await boards[0].close()
  // With the first board closed, the second becomes number 1.
  await until('the others to count anew', async () => (await boards[1].title()).startsWith('多端看板 1 ·'))
  // 600 Hz is `second`: neither PageUp nor Space on the board has reached the player.
  expect((await app.heard('main', 0.3)).pitch()).toBeCloseTo(600, -1)
})
