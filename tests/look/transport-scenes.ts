/*
 * Brings the transport of the main window into the states to be pictured, and lends `select`,
 * `play` and `stop` to other scenes. `play` chooses a card, starts it and seeks on its waveform;
 * `stop` builds the function that ends this, which many scenes return as their way back. Mouse and
 * keyboard are shared by the whole page: a scene marked `held` keeps a button or key down for its
 * picture, and `stop` lets go of it.
 */
import type { Page } from 'playwright-core'
import { OUTPUT_LABELS } from '../harness/sound'
import type { Scene } from './scenes'

const TALK = '主持人上场'
const WAVE = '.stage-wave-shell'

export const card = (page: Page, name: string) =>
  page.locator(`.tracks-viewport [data-track-id="${name}"]`).first()

/**
 * Goes to the performance list first, so it works from whichever list is open, but only for cards
 * of that list.
 */
export async function select(page: Page, name: string): Promise<void> {
  // Whatever the pointer would bring up over it.
  await page.locator('.sidebar .place', { hasText: /演出伴奏|Performance/ }).dispatchEvent('click')
  await card(page, name).click()
}

/** A place on the waveform, as parts of its width and height. */
async function onWave(page: Page, x: number, y = 0.5): Promise<readonly [x: number, y: number]> {
  // Measured anew on each call, since the window's size differs between scenes. With the box at
  // 100 and 1000 wide, 0.42 gives 520. There is no box while the waveform is hidden, so one has to
  // be showing.
  const box = (await page.locator(WAVE).boundingBox())!
  return [box.x + x * box.width, box.y + y * box.height]
}

export async function play(page: Page, name: string, at: number): Promise<void> {
  await select(page, name)
  await page.keyboard.press('Enter')
  await page.locator('.stage-state.playing').waitFor()
  // What belongs to the start has passed, and two clicks are a seek again.
  await page.waitForTimeout(700)
  await page.mouse.dblclick(...(await onWave(page, at)))
  await page.waitForTimeout(200)
}

/**
 * Letting go of a button or key that isn't down does no harm, so this serves scenes that hold
 * nothing too. The last wait keeps the next scene from starting while this one still plays.
 */
export const stop = (page: Page) => async () => {
  await page.mouse.up()
  await page.keyboard.up('Alt')
  await page.keyboard.press('Escape')
  await page.locator('.stage-state.playing').waitFor({ state: 'detached' })
}

/**
 * Turns the switch over instead of setting it, so calls have to come in pairs: `listen` makes the
 * first, and the function it returns the second. The device is chosen only while its list can be
 * changed.
 */
async function switchMonitor(page: Page): Promise<void> {
  await page.click('.panel-foot .place')
  await page.getByRole('tab', { name: /监听通道|Monitor/ }).click()
  const settings = page.locator('[data-monitor-output-controls]')
  const device = settings.locator('select')
  if (await device.isEnabled()) await device.selectOption({ label: OUTPUT_LABELS.monitor })
  await settings.getByRole('switch').click()
  await page.keyboard.press('Escape')
}

/** Sends a card to the monitor output. Further pictures need it in the hall, so that is off again in the end. */
async function listen(page: Page, name: string): Promise<() => Promise<void>> {
  await switchMonitor(page)
  await select(page, name)
  await card(page, name).click({ button: 'right' })
  await page.getByText(/开启监听通道|Enable monitor output/).click()
  await page.keyboard.press('Escape')
  return async () => {
    await stop(page)()
    await switchMonitor(page)
  }
}

export const TRANSPORT_SCENES: readonly Scene[] = [
  {
    name: 'transport-playing',
    async arrange(page) {
      await play(page, TALK, 0.42)
      return stop(page)
    },
  },
  {
    name: 'transport-paused',
    async arrange(page) {
      await play(page, TALK, 0.42)
      await page.keyboard.press('Space')
      await page.locator('.stage-state.paused').waitFor()
      return stop(page)
    },
  },
  {
    // Neither the chosen card nor the one after the playing one has a file that can be played.
    name: 'transport-broken',
    async arrange(page) {
      await select(page, '合影快闪')
      return undefined
    },
  },
  {
    name: 'transport-broken-next',
    async arrange(page) {
      await play(page, '幕间音乐', 0.6)
      return stop(page)
    },
  },
  {
    name: 'transport-standby',
    async arrange(page) {
      // `play` can't serve here: it would go to the performance list, and this card is in another.
      await page.locator('.sidebar .place', { hasText: /观众入场|Foyer/ }).click()
      await card(page, '暖场音乐 一').click()
      await page.keyboard.press('Enter')
      await page.locator('.stage-state.playing').waitFor()
      return stop(page)
    },
  },
  {
    name: 'transport-empty',
    async arrange(page) {
      await page.locator('.sidebar .place', { hasText: /主持音乐|Host/ }).click()
      return undefined
    },
  },
  {
    name: 'transport-zoomed',
    held: true,
    async arrange(page) {
      await play(page, '幕间音乐', 0.51)
      // The wheel acts where the pointer is, so the pointer goes first to 0.49, just left of the
      // position sought at 0.51.
      await page.mouse.move(...(await onWave(page, 0.49)))
      await page.keyboard.down('Shift')
      for (let turn = 0; turn < 5; turn += 1) await page.mouse.wheel(0, -100)
      await page.keyboard.up('Shift')
      await page.waitForTimeout(200)
      // Measured after the wheel has turned, as the grip's place depends on what the waveform now
      // shows.
      const grip = (await page.locator('.cue-grip.in > span').boundingBox())!
      const [x, y] = [grip.x + 20, grip.y + 8]
      await page.mouse.move(x, y)
      // The button goes down before Control, so the press itself is a plain one and only the
      // movement is modified. Control is let go before the picture, but the button stays down
      // until `stop`.
      await page.mouse.down()
      await page.keyboard.down('Control')
      await page.mouse.move(x + 30, y, { steps: 4 })
      await page.keyboard.up('Control')
      await page.waitForTimeout(100)
      return stop(page)
    },
  },
  {
    name: 'transport-link',
    held: true,
    async arrange(page) {
      await play(page, TALK, 0.42)
      // Both places are read before the drag begins: the last marker is where it starts, the other
      // card where it ends. Alt and the button then stay down for the picture.
      const badge = (await page.locator('.wave-marker b').last().boundingBox())!
      const target = (await card(page, '灯光转场').boundingBox())!
      await page.keyboard.down('Alt')
      await page.mouse.move(badge.x + 8, badge.y + 8)
      await page.mouse.down()
      await page.mouse.move(target.x + 190, target.y + 70, { steps: 5 })
      await page.waitForTimeout(100)
      return async () => {
        // Escape comes while the button is still down, so the drag is given up. Letting go first
        // would drop it on the card. The Escape within `stop` then ends the song.
        await page.keyboard.press('Escape')
        await stop(page)()
      }
    },
  },
  {
    name: 'transport-monitor',
    async arrange(page) {
      const leave = await listen(page, '童声合唱伴奏')
      await play(page, '童声合唱伴奏', 0.42)
      return leave
    },
  },
  {
    name: 'transport-monitor-beside-hall',
    async arrange(page) {
      const leave = await listen(page, '童声合唱伴奏')
      await play(page, TALK, 0.42)
      await play(page, '童声合唱伴奏', 0.42)
      return leave
    },
  },
  {
    // The card that led has ended; what its marker has started sounds on.
    name: 'transport-after-marker',
    async arrange(page) {
      await play(page, TALK, 0.636)
      // Nothing here starts this card: the song reaches its marker a little after 0.636, and that
      // does. `and` asks for one element that is both the card and playing.
      await card(page, '灯光转场').and(page.locator('.playing')).waitFor()
      // Seeks close to the end, so that the first card soon runs out by itself.
      await page.mouse.dblclick(...(await onWave(page, 0.885)))
      await card(page, TALK).and(page.locator('.playing')).waitFor({ state: 'detached' })
      return stop(page)
    },
  },
]
