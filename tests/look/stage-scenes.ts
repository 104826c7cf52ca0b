import type { Page } from 'playwright-core'
import type { Scene } from './scenes'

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

const display = (board: Page) => board.locator('.board-header [aria-haspopup="dialog"]')

async function play(page: Page, name: RegExp): Promise<void> {
  await page.locator('.track-card', { hasText: name }).first().click()
  await page.keyboard.press('Enter')
  await page.waitForSelector(
    '.track-card.playing, .track-card[data-state="playing"], .stage-command-row [aria-pressed]',
  )
  await page.waitForTimeout(900)
}

interface BoardScene {
  name: string
  size?: typeof USUAL
  arrange?: (board: Page, page: Page) => Promise<unknown>
}

/** The picture is that of the board; the main window is left as it was. */
const boardScene = ({ name, size = USUAL, arrange }: BoardScene): Scene => ({
  name: `board-${name}`,
  async arrange(page) {
    await play(page, /./)
    const board = await openBoard(page)
    await board.setViewportSize(size)
    await arrange?.(board, page)
    return async () => {
      await board.close()
      await page.keyboard.press('Escape')
      await page.waitForTimeout(200)
    }
  },
  target: (page) => page.context().pages().at(-1)!,
})

const choose = async (board: Page, at: number) => {
  await display(board).click()
  await board.locator('.board-display-menu [role="switch"]').nth(at).click()
  await display(board).click()
}

export const STAGE_SCENES: readonly Scene[] = [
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
    },
  }),
]
