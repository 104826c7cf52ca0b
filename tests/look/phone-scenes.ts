import type { Page } from 'playwright-core'
import { letPhonesIn, Phone } from '../harness/phone'
import type { Scene } from './scenes'
import { play, stop } from './transport-scenes'

const SIZES = {
  small: { width: 360, height: 640 },
  phone: { width: 390, height: 844 },
  turned: { width: 844, height: 390 },
  tablet: { width: 820, height: 1180 },
}
type Size = keyof typeof SIZES
const EVERY_SIZE = Object.keys(SIZES) as Size[]

interface PhoneScene {
  name: string
  link: 'remote' | 'display'
  sizes?: readonly Size[]
  song?: string
  at?: number
  arrange?: (page: Page) => Promise<unknown>
}

/** The pictures are those of a phone beside the player; each size is one of its own. */
function phoneScenes({
  name,
  link,
  sizes = ['phone'],
  song = '主持人上场',
  at = 0.42,
  arrange,
}: PhoneScene): Scene[] {
  /** Beside the player's page: several players show themselves at once. */
  const phones = new WeakMap<Page, Phone>()
  return sizes.map((size) => ({
    name: `phone-${link}${name && `-${name}`}${sizes.length > 1 ? `-${size}` : ''}`,
    // The remote is always dark; of the display's two themes, one will do for its smaller parts.
    themes: link === 'remote' ? ['dark'] : name ? ['light'] : ['light', 'dark'],
    async arrange(page) {
      await play(page, song, at)
      const links = await letPhonesIn({ page })
      const phone = await Phone.open(links[link], SIZES[size])
      phones.set(page, phone)
      const ready = link === 'remote' ? '[data-state="connected"]' : '#status[data-state="live"]'
      await phone.page.locator(ready).waitFor()
      await arrange?.(phone.page)
      // Meters and spectrum rise to their levels.
      await phone.page.waitForTimeout(600)
      return async () => {
        await phone.end()
        await stop(page)()
      }
    },
    target: (page) => phones.get(page)!.page,
  }))
}

const SUNG = { song: '童声合唱伴奏', at: 0.175 }

async function prompt(page: Page): Promise<void> {
  await page.locator('#settings-button').tap()
  await page.locator('[data-mode="prompt"]').tap()
  await page.locator('#prompt-card').selectOption({ index: 1 })
}
async function openConsole(page: Page): Promise<void> {
  await prompt(page)
  await page.locator('#console-button').tap()
}
const press = (selector: string) => (page: Page) => page.locator(selector).tap()

export const PHONE_SCENES: readonly Scene[] = [
  ...phoneScenes({ name: '', link: 'remote', sizes: EVERY_SIZE }),
  ...phoneScenes({ name: 'cards', link: 'remote', arrange: press('[data-view="grid"]') }),
  ...phoneScenes({ name: 'volume', link: 'remote', arrange: press('.dock [data-volume="right"]') }),
  ...phoneScenes({ name: 'share', link: 'remote', arrange: press('#share-button') }),
  ...phoneScenes({ name: 'notice', link: 'remote', arrange: press('#notice-button') }),
  ...phoneScenes({ name: 'prompter', link: 'remote', arrange: prompt }),
  ...phoneScenes({ name: 'console', link: 'remote', sizes: ['phone', 'turned'], arrange: openConsole }),
  ...phoneScenes({
    name: 'lyrics',
    link: 'remote',
    ...SUNG,
    async arrange(page) {
      await openConsole(page)
      await page.locator('[data-source="lyrics"]').tap()
    },
  }),
  ...phoneScenes({
    name: 'editor',
    link: 'remote',
    async arrange(page) {
      await prompt(page)
      await page.locator('#edit-button').tap()
    },
  }),
  ...phoneScenes({ name: '', link: 'display', sizes: EVERY_SIZE }),
  ...phoneScenes({
    name: 'lyrics',
    link: 'display',
    sizes: EVERY_SIZE,
    ...SUNG,
    arrange: press('#lyrics-button'),
  }),
  ...phoneScenes({ name: 'assistant', link: 'display', arrange: press('#cue-button') }),
  ...phoneScenes({ name: 'settings', link: 'display', arrange: press('#settings-button') }),
  ...phoneScenes({ name: 'programme', link: 'display', arrange: press('#programme-button') }),
]
