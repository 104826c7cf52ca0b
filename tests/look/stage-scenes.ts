/*
 * Arranges the scenes that show the stage board, a second page opened from the main window, and
 * two that stay in the main window. `boardScene` plays a song, opens and sizes the board, runs the
 * scene's own steps and returns the way back; its target makes the picture that of the board.
 * Scenes share one main window, so whatever they change there has to be undone by the function
 * that `arrange` returns, which runs once the picture is taken.
 */
import type { Page } from 'playwright-core'
import { resizeWindow } from '../harness/window-size'
import type { Scene } from './scenes'
import { play, stop } from './transport-scenes'

/**
 * 720 by 540 is 4:3 and the other two are 16:9, so the small board differs in shape as well as in
 * size.
 */
const SMALL = { width: 720, height: 540 }
const USUAL = { width: 1280, height: 720 }
const LARGE = { width: 1920, height: 1080 }

/** Opens a board from the footer, and answers its window. */
async function openBoard(page: Page): Promise<Page> {
  // The wait begins before the click and is awaited after it. Begun later, it could miss a page
  // that had already opened.
  const opened = page.context().waitForEvent('page')
  // Labels are matched in both languages, because the scenes are taken once in Chinese and once in
  // English.
  await page.locator('.workspace-footer button', { hasText: /多端看板|Stage display/ }).click()
  const board = await opened
  await board.waitForSelector('.board')
  return board
}

const display = (board: Page) => board.locator('.board-header button', { hasText: '⌄' })

interface BoardScene {
  name: string
  size?: typeof USUAL
  song?: string
  /** How much of it is over. */
  at?: number
  /** Stands in place of the names of this card and of the next. */
  title?: string
  arrange?: (board: Page, page: Page) => Promise<unknown>
  /** Takes back what would outlive the board. */
  leave?: (board: Page) => Promise<unknown>
}

/** The picture is that of the board; the main window is left as it was. */
const boardScene = ({
  name,
  size = USUAL,
  song = '主持人上场',
  at = 0.42,
  title,
  arrange,
  leave,
}: BoardScene): Scene => ({
  name: `board-${name}`,
  async arrange(page) {
    // `at` is a part of the width of the waveform in the main window: 0.42 seeks by a double click
    // 42 % of the way across it.
    await play(page, song, at)
    const board = await openBoard(page)
    // `take` sizes only the main window. The board gets its size here, ahead of the scene's steps,
    // so that what they open is laid out for it.
    await resizeWindow(board, size.width, size.height)
    await arrange?.(board, page)
    if (title) {
      const names = board.locator('.board-cards strong')
      // The text goes straight into the elements of this board, so the show keeps its names and
      // there is nothing to put back. It comes after `arrange`, whose steps may still change what
      // the cards hold.
      await names.evaluateAll((all, text) => {
        for (const one of all) one.textContent = text
      }, title)
    }
    // The order matters: `leave` needs the board open, and only then is it closed and the song
    // stopped. `stop(page)` merely builds a function, hence the second call.
    return async () => {
      await leave?.(board)
      await board.close()
      await stop(page)()
    }
  },
  // Read after `arrange`, when the board is the page opened last and therefore the last of the
  // context.
  target: (page) => page.context().pages().at(-1)!,
})

/** Of eighty characters. */
const LONG_NAME =
  'Act three: children’s choir and full orchestra, encore 《让今晚的星星都听见》, live version'

const SUNG = '童声合唱伴奏'
async function showLyrics(board: Page): Promise<void> {
  await board.locator('.board-header button', { hasText: /歌词|Lyrics/ }).click()
  await board.waitForSelector('.monitor-lyrics')
}

/** Both clocks to the thousandth, spectrum and details. */
async function showEverything(board: Page): Promise<void> {
  await display(board).click()
  const menu = board.locator('.board-display-menu')
  // `nth` counts from zero: this is the third list, and below are the second, third and fifth
  // switch. A click turns a switch over, so the result depends on how the board starts.
  await menu.locator('select').nth(2).selectOption('elapsed')
  for (const at of [1, 2, 4]) await menu.getByRole('switch').nth(at).click()
  await board.keyboard.press('Escape')
}

const editNotice = (board: Page) =>
  board.locator('.board-header button', { hasText: /发送通知|Send notice/ }).click()

/** Sends the note of the host's music to the people behind the stage. */
async function sendCue(page: Page): Promise<void> {
  await page.locator('.sidebar .place', { hasText: /主持音乐|Host/ }).click()
  const note = page.locator('[data-track-kind="note"]').first()
  await note.click({ button: 'right' })
  await page.locator('.card-menu button', { hasText: /发送给台助|Send to assistants/ }).click()
  await page.waitForSelector('.assistant-feedback')
}

const withCue = boardScene({
  name: 'cue',
  async arrange(board, page) {
    // Sent from the main window while the board is already open; the rest of the steps then go on
    // in the board.
    await sendCue(page)
    await board.locator('.board-header button', { hasText: /提示卡|Note card/ }).click()
    await board.waitForSelector('.stage-cue')
  },
})

export const STAGE_SCENES: readonly Scene[] = [
  withCue,
  {
    name: 'assistant-feedback',
    async arrange(page) {
      await sendCue(page)
      return () => page.locator('.assistant-feedback button').last().click()
    },
  },
  {
    name: 'programme-sheet',
    async arrange(page) {
      await page.locator('.sidebar .place', { hasText: /主持音乐|Host/ }).click()
      await page.locator('[data-track-kind="program"]').first().click()
      // Enter acts on the card that the click has just chosen. The same key starts a song in
      // `play`, but opens the sheet for a card of this kind.
      await page.keyboard.press('Enter')
      await page.waitForSelector('.program-sheet')
      return () => page.keyboard.press('Escape')
    },
  },
  boardScene({ name: 'lyrics', song: SUNG, at: 0.175, arrange: showLyrics }),
  boardScene({ name: 'lyrics-small', size: SMALL, song: SUNG, at: 0.175, arrange: showLyrics }),
  boardScene({ name: 'stage' }),
  boardScene({ name: 'ending', at: 0.85 }),
  boardScene({ name: 'small', size: SMALL, title: LONG_NAME }),
  boardScene({ name: 'large', size: LARGE, title: LONG_NAME }),
  boardScene({ name: 'short-name', title: '星' }),
  boardScene({ name: 'everything', arrange: showEverything }),
  boardScene({ name: 'everything-small', size: SMALL, title: LONG_NAME, arrange: showEverything }),
  boardScene({ name: 'menu', arrange: (board) => display(board).click() }),
  boardScene({
    name: 'link',
    async arrange(board) {
      await board.locator('.board-header button', { hasText: /扫码|Scan/ }).click()
      await board.waitForSelector('.link-code svg')
    },
    leave: (board) => board.keyboard.press('Escape'),
  }),
  boardScene({
    name: 'notice',
    async arrange(board) {
      await editNotice(board)
      await board.locator('textarea').fill('Five minutes to curtain. Choir to stage left, please.')
      await board.locator('.notice-editor .primary').click()
      await board.waitForSelector('.monitor-notice-text')
    },
    // The editor is opened afresh to reach the button in its footer, since closing the board alone
    // would not take the notice back.
    async leave(board) {
      await editNotice(board)
      await board.locator('.notice-editor footer button').first().click()
    },
  }),
]
