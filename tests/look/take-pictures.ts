import { mkdir, writeFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { UI_THEMES } from '../../src/shared/preferences/ui-theme'
import { PlayerApp } from '../harness/player-app'
import { resizeWindow } from '../harness/window-size'
import { writeDemoRecording } from './demo-recording'
import { prepareDemoShow } from './demo-show'
import { SCENES, type Scene } from './scenes'

const LOCALES = ['zh', 'en'] as const

const VARIANTS = LOCALES.flatMap((locale) => UI_THEMES.map(({ id: theme }) => ({ locale, theme })))

/** A busy machine takes its time to open the show and to check all of its songs. */
const START_MS = 180_000

interface Picture {
  name: string
  scene: Scene
}

type Variant = (typeof VARIANTS)[number]

/**
 * Opens the real program, once for each theme and language, and writes the pictures whose names hold a wanted word, or
 * all of them. One that can't be taken doesn't cost the others.
 */
export async function takePictures(folder: string, wanted: readonly string[]): Promise<number> {
  await mkdir(folder, { recursive: true })
  const albums = VARIANTS.map((variant) => {
    const pictures = SCENES.filter(({ themes }) => themes?.includes(variant.theme) ?? true)
      .map((scene) => ({ scene, name: `${scene.name}-${variant.theme}-${variant.locale}` }))
      .filter(({ name }) => wanted.length === 0 || wanted.some((word) => `${name}.png`.includes(word)))
    return { variant, pictures }
  }).filter(({ pictures }) => pictures.length > 0)
  const missing: string[] = []
  const photograph = async () => {
    for (let album = albums.shift(); album; album = albums.shift()) {
      missing.push(...(await fill(album.variant, album.pictures, folder)))
    }
  }
  const all = albums.reduce((sum, { pictures }) => sum + pictures.length, 0)
  await Promise.all(Array.from({ length: availableParallelism() }, photograph))
  const taken = all - missing.length
  if (missing.length > 0)
    throw new Error(`${taken} pictures were taken. These were not:\n${missing.join('\n')}`)
  return taken
}

/** Answers what could not be taken, and why. */
async function fill(variant: Variant, pictures: readonly Picture[], folder: string): Promise<string[]> {
  const missing: string[] = []
  const app = await PlayerApp.prepare({ sound: true, screen: '2600x1500' })
  try {
    await prepareDemoShow(app.folder)
    await writeDemoRecording(app.folder)
    await app.open()
    const { page } = app
    const origin = new URL(page.url()).origin
    const open = async (path: string) => {
      if (page.url() !== origin + path) await page.goto(origin + path)
      await ready(page, path)
      await choose(page, variant)
    }
    const pathOf = ({ scene: { path = '/' } }: Picture) => path
    for (const path of new Set(pictures.map(pathOf))) {
      await open(path)
      for (const { scene, name } of pictures.filter((picture) => pathOf(picture) === path)) {
        try {
          await take(page, scene, join(folder, `${name}.png`))
        } catch (error) {
          missing.push(`${name}: ${error instanceof Error ? error.message : error}`)
          // Whatever it has left open is gone with the document.
          await page.reload()
          await open(path)
        }
      }
    }
  } finally {
    await app.end()
  }
  return missing
}

async function ready(page: Page, path: string): Promise<void> {
  await page.waitForSelector('[data-startup-splash]', { state: 'detached', timeout: START_MS })
  if (path === '/') await page.waitForFunction(allChecked, null, { timeout: START_MS })
}

/** Until then the cards change by themselves, and none of them plays. */
const allChecked = () =>
  document.querySelector('.track-card') !== null && document.querySelector('.track-card.checking') === null

/** As the operator does it: in the function menu, or on the sheet, where the two lists lie open. */
async function choose(page: Page, { locale, theme }: Variant): Promise<void> {
  const lists = page.locator('.ui-preferences select')
  const hidden = (await lists.count()) === 0
  if (hidden) await page.click('.panel-foot .place')
  await lists.nth(0).selectOption(locale)
  await lists.nth(1).selectOption(theme)
  if (hidden) await page.keyboard.press('Escape')
}

/** A picture in the ordinary way would end where the page's own, smaller pixels end. */
async function wholeWindow(page: Page): Promise<Buffer> {
  const session = await page.context().newCDPSession(page)
  const { data } = await session.send('Page.captureScreenshot', { format: 'png' })
  await session.detach()
  return Buffer.from(data, 'base64')
}

/** What has just opened still fades in. */
const comeToRest = () =>
  Promise.all(
    document
      .getAnimations()
      .filter(
        ({ playState, effect }) => playState === 'running' && effect?.getComputedTiming().iterations === 1,
      )
      .map(({ finished }) => finished.catch(() => {})),
  ).then(() => {})

async function take(page: Page, scene: Scene, path: string): Promise<void> {
  const { width = 1440, height = 900, scale = 100, arrange } = scene
  await resizeWindow(page, width, height)
  await page.evaluate(
    (factor) => document.documentElement.style.setProperty('--scale', `${factor}`),
    scale / 100,
  )
  const leave = await arrange?.(page)
  const target = scene.target?.(page) ?? page
  await target.evaluate(() => document.fonts.ready)
  if (!scene.held) await target.mouse.move(0, 0)
  await target.evaluate(comeToRest)
  const zoomed = await target.evaluate(() => innerWidth !== outerWidth)
  if (zoomed && !scene.path) await writeFile(path, await wholeWindow(target))
  else await target.screenshot({ path, fullPage: scene.path !== undefined, animations: 'disabled' })
  await leave?.()
}
