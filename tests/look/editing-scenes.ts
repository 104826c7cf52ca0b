import type { Locator, Page } from 'playwright-core'
import type { Scene } from './scenes'
import { card, select } from './transport-scenes'

const CHOSEN = '颁奖背景乐'
const HOST = /主持音乐|Host/

const close = (page: Page) => () => page.keyboard.press('Escape')
const button = (page: Page, name: RegExp) => page.getByRole('button', { name }).first()
const category = (page: Page, name: RegExp) => page.locator('.sidebar .place-row', { hasText: name })

/** Opens the dialog of a sidebar's row. */
async function ask(page: Page, row: RegExp, action: RegExp): Promise<void> {
  const place = category(page, row)
  await place.hover()
  await place.getByRole('button', { name: action }).click()
}

/** What is at the inspector's end. */
const scrolled: Scene['arrange'] = async (page) => {
  await select(page, CHOSEN)
  await page.locator('.inspector .panel-scroll').evaluate((panel) => panel.scrollTo(0, panel.scrollHeight))
  return undefined
}

const mixed: Scene['arrange'] = async (page) => {
  await select(page, CHOSEN)
  for (const name of ['主持人上场', '灯光转场']) await card(page, name).click({ modifiers: ['Control'] })
  return () => select(page, CHOSEN)
}

const text =
  (name: string): Scene['arrange'] =>
  async (page) => {
    await category(page, HOST).click()
    await card(page, name).click()
    return () => select(page, CHOSEN)
  }

const locked: Scene['arrange'] = async (page) => {
  await select(page, CHOSEN)
  const lock = page.locator('.app-header [aria-pressed]')
  await lock.click()
  await page.locator('.library .notice').getByRole('button').click()
  return async () => {
    await lock.click()
    await page.locator('.library .notice').getByRole('button').click()
  }
}

const popover =
  (name: RegExp): Scene['arrange'] =>
  async (page) => {
    await select(page, CHOSEN)
    await page.locator('.inspector').getByRole('button', { name }).click()
    return close(page)
  }

/** A note in which a word is selected, with one of its tools open. */
const writing =
  (open: (editor: Locator) => Promise<unknown>): Scene['arrange'] =>
  async (page) => {
    const leave = await text('主持提示')?.(page)
    const editor = page.locator('.cue-editor')
    await editor.locator('textarea').click()
    await editor.locator('textarea').evaluate((field: HTMLTextAreaElement) => field.setSelectionRange(0, 4))
    await open(editor)
    return leave
  }

/** The inspector in its states, and the dialogs that name, delete and choose. */
export const EDITING_SCENES: readonly Scene[] = [
  {
    name: 'inspector-nothing',
    async arrange(page) {
      await category(page, /演出伴奏|Performance/).click()
      return () => select(page, CHOSEN)
    },
  },
  { name: 'inspector-end', arrange: scrolled },
  { name: 'inspector-mixed', arrange: mixed },
  { name: 'inspector-small', width: 1040, height: 700, arrange: mixed },
  { name: 'inspector-scale-150', scale: 150, arrange: scrolled },
  { name: 'inspector-locked', arrange: locked },
  { name: 'inspector-note', arrange: text('主持提示') },
  { name: 'inspector-note-small', width: 1040, height: 700, arrange: text('主持提示') },
  { name: 'inspector-note-scale-150', scale: 150, arrange: text('主持提示') },
  { name: 'inspector-programme', arrange: text('晚会节目单') },
  {
    name: 'note-colours',
    arrange: writing((editor) => editor.locator('.color-popover > .swatch').nth(1).click()),
  },
  {
    name: 'note-menu',
    arrange: writing((editor) => editor.locator('textarea').click({ button: 'right' })),
  },
  {
    name: 'note-phrases',
    arrange: writing((editor) => editor.getByRole('button', { name: /编辑常用词|Edit phrases/ }).click()),
  },
  { name: 'inspector-colours', arrange: popover(/修改色条颜色|Change accent color/) },
  { name: 'inspector-size', arrange: popover(/名字字号|Name size/) },
  {
    name: 'dialog-new-category',
    async arrange(page) {
      await button(page, /新建音乐分类|Create a category/).click()
      return close(page)
    },
  },
  {
    name: 'dialog-refused',
    async arrange(page) {
      await ask(page, HOST, /重命名|Rename/)
      await page.keyboard.type('演出伴奏')
      await page.keyboard.press('Enter')
      await page.getByRole('alert').waitFor()
      return close(page)
    },
  },
  {
    name: 'dialog-delete-category',
    async arrange(page) {
      await ask(page, HOST, /删除|Delete/)
      return close(page)
    },
  },
  {
    name: 'dialog-delete-card',
    async arrange(page) {
      await select(page, CHOSEN)
      await page.keyboard.press('Delete')
      return close(page)
    },
  },
  {
    name: 'dialog-play-key',
    async arrange(page) {
      await select(page, CHOSEN)
      await page
        .locator('.inspector')
        .getByRole('button', { name: /播放按键|Play Key/ })
        .click()
      await page.keyboard.press('Digit1')
      return close(page)
    },
  },
  {
    // Only a show with several standby rooms asks.
    name: 'dialog-standby',
    async arrange(page) {
      await button(page, /新建音乐分类|Create a category/).click()
      await page.keyboard.type('散场候场')
      await page.locator('.dialog').getByRole('checkbox').check()
      await page.keyboard.press('Enter')
      await select(page, CHOSEN)
      await card(page, CHOSEN).click({ button: 'right' })
      await page
        .locator('.card-menu')
        .getByText(/播放结束后跳转候场|Go to standby/)
        .click()
      return async () => {
        await page.keyboard.press('Escape')
        await ask(page, /散场候场/, /删除|Delete/)
        await page.locator('.dialog [type="submit"]').click()
        await page.locator('.dialog').waitFor({ state: 'detached' })
      }
    },
  },
  {
    name: 'dialog-busy',
    path: '/sheet.html',
    async arrange(page) {
      await button(page, /^(对话框|Dialog)$/).click()
      await page.locator('.dialog [type="submit"]').click()
      return async () => {
        // The sheet shows a recorder that waits for a key: Escape is its own there.
        await page.locator('.dialog footer [type="button"]').click()
      }
    },
  },
]
