import type { Page } from 'playwright-core'
import type { Scene } from './scenes'
import { play, stop } from './transport-scenes'

const SMALL = { width: 720, height: 540 }
const USUAL = { width: 1280, height: 720 }
const LARGE = { width: 1920, height: 1080 }

/** Opens a board from the footer, and answers its window. */
async function openBoard(page: Page): Promise<Page> {
  const opened = page.context().waitForEvent('page')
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
  arrange?: (board: Page, page: Page) => Promise<unknown>
}

/** The picture is that of the board; the main window is left as it was. */
const boardScene = ({ name, size = USUAL, song = '主持人上场', arrange }: BoardScene): Scene => ({
  name: `board-${name}`,
  async arrange(page) {
    await play(page, song, 0.42)
    const board = await openBoard(page)
    await board.setViewportSize(size)
    await arrange?.(board, page)
    return async () => {
      await board.close()
      await stop(page)()
    }
  },
  target: (page) => page.context().pages().at(-1)!,
})

const choose = async (board: Page, at: number) => {
  await display(board).click()
  await board.locator('.board-display-menu [role="switch"]').nth(at).click()
  await display(board).click()
}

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
      await page.keyboard.press('Enter')
      await page.waitForSelector('.program-sheet')
      return () => page.keyboard.press('Escape')
    },
  },
  boardScene({
    name: 'lyrics',
    song: '童声合唱伴奏',
    async arrange(board) {
      await board.locator('.board-header button', { hasText: /歌词|Lyrics/ }).click()
      await board.waitForSelector('.monitor-lyrics')
    },
  }),
  boardScene({ name: 'stage' }),
  boardScene({ name: 'small', size: SMALL }),
  boardScene({ name: 'large', size: LARGE }),
  boardScene({
    name: 'dual',
    async arrange(board) {
      await display(board).click()
      await board.locator('.board-display-menu select').nth(2).selectOption('elapsed')
      await display(board).click()
      await choose(board, 2)
      await choose(board, 4)
    },
  }),
  boardScene({ name: 'menu', arrange: (board) => display(board).click() }),
  boardScene({
    name: 'notice',
    async arrange(board) {
      await board.locator('.board-header button', { hasText: /发送通知|Send notice/ }).click()
      await board.locator('textarea').fill('Five minutes to curtain. Choir to stage left, please.')
      await board.locator('.notice-editor .primary').click()
      await board.waitForSelector('.monitor-notice-text')
      return () => board.locator('.notice-dismiss').click()
    },
  }),
]
