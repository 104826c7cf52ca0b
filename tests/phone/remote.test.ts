import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { parseLrc } from '../../src/shared/lyrics/lrc'
import { note } from '../../src/shared/testing/cards'
import { layCable } from '../harness/cable'
import { prepareShow } from '../harness/library'
import { OnlineService } from '../harness/online-service'
import { letPhonesIn, middleOf, Phone } from '../harness/phone'
import { PlayerApp } from '../harness/player-app'
import { RelayService } from '../harness/relay-service'

const CURTAIN = { noteText: 'Curtain up', noteRuns: [{ text: 'Curtain', color: '#ff9c92' }, { text: ' up' }] }
/** A line each second, which says when it is sung. */
const song = parseLrc(
  Array.from(
    { length: 90 },
    (_, at) => `[${new Date(at * 1000).toISOString().slice(14, 22)}]line ${at}`,
  ).join('\n'),
  'second.lrc',
)

let service: OnlineService
let app: PlayerApp
let phone: Phone
let link: string

beforeAll(async () => {
  service = (await OnlineService.open()).add(new RelayService())
  app = await PlayerApp.prepare({ sound: true, environment: { OMBRIX_SERVICE: service.address } })
  await prepareShow(
    app.folder,
    [
      { name: 'first', hertz: 400, seconds: 90, slot: 0 },
      { name: 'second', hertz: 600, seconds: 90, slot: 1, lyrics: song },
      { name: 'third', hertz: 800, seconds: 90, slot: 2, hasPlayed: true },
    ],
    { tracks: [note('words', { categoryId: 'category', slot: 3, ...CURTAIN })] },
  )
  const library = { version: 1, enabled: true, entries: [] }
  await writeFile(join(app.folder, 'pro-settings-lyrics.json'), JSON.stringify(library))
  await app.open()
  await app.page.locator('[data-track-id=third]:not(.checking)').waitFor()
  link = (await letPhonesIn(app)).remote
  phone = await Phone.open(link)
  await phone.sees('● 已连接')
})
afterAll(async () => {
  await phone?.end()
  await app?.end()
  await service?.end()
})

afterEach(() => expect(phone.complaints).toEqual([]))

const card = (name: string) => phone.page.locator('.track', { hasText: name })
const command = (name: string) => phone.page.locator(`.dock [data-command="${name}"]`)
const playing = (name: string) => phone.page.locator('#now-title', { hasText: name }).waitFor()
const seconds = async () => {
  const [minutes, rest] = (await phone.page.locator('#now-position').textContent())!.split(':')
  return Number(minutes) * 60 + Number(rest)
}

test('a card is chosen and played, paused, followed by the next, and stopped', async () => {
  await card('first').tap()
  await app.page.locator('[data-track-id=first].selected').waitFor()
  await command('play').tap()
  await app.hears(400)
  await playing('first')
  await command('next').tap()
  await app.hears(600)
  await command('pause').tap()
  await app.hears(0)
  await command('play').tap()
  await app.hears(600)
  await command('stop').tap()
  await app.hears(0)
  await phone.sees('电脑已接收控制指令')
})

test('Enter plays the card that a phone has chosen since the last click', async () => {
  await app.page.locator('[data-track-id=third]').click()
  await card('second').tap()
  await app.page.locator('[data-track-id=second].selected').waitFor()
  // Before, the operator would still mean his own card.
  await sleep(600)
  await app.press('Enter')
  await app.hears(600)
  await command('stop').tap()
  await app.hears(0)
})

test('a press counts while another finger rests on the glass', async () => {
  await command('play').tap()
  await app.hears(600)
  const resting = { x: 8, y: 300 }
  await phone.touch(resting)
  await phone.touch(resting, await middleOf(command('stop')))
  await phone.touch(resting)
  await app.hears(0)
  await phone.touch()
})

test('holding and dragging seeks; a short press, a slipped and a second finger don’t', async () => {
  await command('play').tap()
  await playing('second')
  const bar = phone.page.locator('#seek .touch-area')
  const middle = await middleOf(bar)
  const right = { x: middle.x + 90, y: middle.y }
  const before = await seconds()

  await phone.drag(middle, right, { holdMs: 100 })
  await phone.drag(middle, right, { holdMs: 0 })
  await phone.touch(middle)
  await sleep(700)
  await phone.touch(middle, { x: 100, y: 300 })
  await phone.touch(right, { x: 100, y: 300 })
  await phone.touch()
  await sleep(800)
  expect(await seconds()).toBeLessThan(before + 10)

  await phone.drag(middle, right, { holdMs: 700 })
  // A quarter of the bar is a quarter of the song.
  await expect.poll(seconds).toBeGreaterThan(before + 18)
  expect(await seconds()).toBeLessThan(before + 35)
})

test('the volume follows a finger from wherever it lands', async () => {
  const volume = () => phone.page.locator('.dock .volume-value').first().textContent()
  await phone.page.locator('.dock button[data-volume="right"]').tap()
  const fader = await middleOf(phone.page.locator('.fader .touch-area'))
  // While it is open, the computer is asked many times a second, and the list must hold still.
  const drawn = await phone.page.evaluateHandle(() => {
    const changes = { count: 0 }
    const parts = { attributes: true, characterData: true, childList: true, subtree: true }
    new MutationObserver(() => changes.count++).observe(document.querySelector('#track-list')!, parts)
    return changes
  })
  // A busy machine is silent for a moment after the seek before, and has holes in its sound.
  await app.hears(600)
  const level = async () => (await app.heard('main', 1)).levelOf(600)
  const loud = await level()
  await phone.page.touchscreen.tap(fader.x, fader.y)
  await sleep(300)
  expect(await volume()).toBe('100%')
  await phone.drag(fader, { x: fader.x, y: fader.y + 160 })
  await expect.poll(volume).toBe('50%')
  await phone.sees('已同步')
  await expect.poll(level).toBeLessThan(loud - 4)
  await phone.drag(fader, { x: fader.x, y: fader.y - 200 })
  await expect.poll(volume).toBe('100%')
  expect(await drawn.jsonValue()).toEqual({ count: 0 })
  // So soon after a quick drag, a browser may take a tap for a part of it.
  await phone.page.locator('.volume-panel .close').tap()
  await phone.page.locator('.volume-panel').waitFor({ state: 'hidden' })
})

test('swipes over the pad fire the cue that it names, and text cards stand there in their colours', async () => {
  const { page } = phone
  await page.locator('#settings-button').tap()
  await phone.tap('提词模式')
  await page.locator('#prompt-card').selectOption('words')
  // They are shown already: nothing changes.
  await phone.tap('文字卡')
  const words = page.locator('#prompt-text span')
  await expect.poll(() => words.allTextContents()).toEqual(['Curtain', ' up'])
  expect(await words.first().evaluate((word) => getComputedStyle(word).color)).toBe('rgb(255, 156, 146)')

  await page.locator('#console-button').tap()
  const pad = await middleOf(page.locator('#pad'))
  const next = page.locator('#pad [data-direction="next"] b')
  await expect.poll(() => next.textContent()).toBe('third')
  await phone.drag(pad, { x: pad.x, y: pad.y - 90 })
  await app.hears(800)
  await expect.poll(() => next.textContent()).not.toBe('third')
  // So soon, the phone takes it for a shaking finger.
  await sleep(1000)
  await phone.drag(pad, { x: pad.x, y: pad.y - 90 })
  await expect.poll(() => page.locator('#pad-status').textContent()).toBe('已到最后一首音乐')
  // The browser itself writes down each refusal.
  phone.complaints.length = 0
  await phone.drag(pad, { x: pad.x, y: pad.y + 90 })
  await app.hears(600)
})

test('lyrics stand as far ahead of the sound as their slider says, on a phone whose date is wrong', async () => {
  const { page } = phone
  await page.evaluate(() => {
    const now = Date.now
    Date.now = () => now() + 3_600_000
  })
  await phone.tap('歌词')
  /** When the element says another whole second than before. Both browsers run on this computer. */
  const turns = (within: Page, selector: string) =>
    within.evaluate(async (selector) => {
      const read = () => Number(/(\d+)\D*$/.exec(document.querySelector(selector)?.textContent ?? '')?.[1])
      let last = read()
      // Before the first line there is no number.
      while (!(read() > last)) {
        last = read()
        await new Promise(requestAnimationFrame)
      }
      return performance.timeOrigin + performance.now() - read() * 1000
    }, selector)
  const ahead = async () => {
    const [line, second] = await Promise.all([
      turns(page, '.lyrics-current'),
      turns(app.page, '.stage-clock > :first-child'),
    ])
    return Math.round((second - line) / 100) * 100
  }
  await expect.poll(ahead).toBe(500)
  await page.locator('#lyric-trim input').fill('-1000')
  await expect.poll(ahead).toBe(1500)
  await phone.tap('文字卡')
})

test('a text that is written on the phone stands on its card, and loses no draft against the computer', async () => {
  const { page } = phone
  const field = page.locator('#editor textarea')
  const openEditor = async () => {
    await page.locator('#prompt-card').selectOption('words')
    await phone.tap('编辑')
  }
  await openEditor()
  await field.fill('Curtain down')
  await phone.tap('保存修改')
  await phone.sees('Curtain down')
  await app.sees('Curtain down')
  expect(await page.locator('#prompt-text span').first().textContent()).toBe('Curtain')

  await openEditor()
  await field.fill('A draft')
  const other = await Phone.open(link)
  await other.page.evaluate(() => localStorage.setItem('ombrix-remote-mode', 'prompt'))
  await other.page.reload()
  await other.page.locator('#prompt-card').selectOption('words')
  await other.tap('编辑')
  await other.page.locator('#editor textarea').fill('Curtain up again')
  await other.tap('保存修改')
  await phone.sees('电脑上的内容已更新')
  expect(await field.inputValue()).toBe('A draft')
  expect(await page.locator('#editor-save').isDisabled()).toBe(true)
  await other.end()
  await phone.tap('取消')
})

test('says what keeps it from the computer, and is back by itself', async () => {
  const context = phone.page.context()
  await context.setOffline(true)
  await phone.sees('连接中断')
  expect(await phone.page.locator('#message').textContent()).toContain('电脑播放不受影响')
  await context.setOffline(false)
  await phone.sees('● 已连接')

  // On a slow network the page stands there for seconds before it can do anything.
  await phone.page.route('**/remote.js', (route) => route.abort())
  await phone.page.reload()
  expect(await command('stopEsc').isDisabled()).toBe(true)
  await phone.page.unrouteAll()
  await phone.page.reload()
  await phone.sees('● 已连接')
  // The browser itself writes down each request that found no network.
  phone.complaints.length = 0
})

test('"play" means the card on the phone, and what a broken network held back never fires', async () => {
  const cable = await layCable(Number(new URL(link).port))
  const far = await Phone.open(link, { cable })
  const tap = (command: string) => far.page.locator(`.dock [data-command="${command}"]`).tap()
  await far.page.locator('.track', { hasText: 'first' }).tap()
  await far.page.locator('#now-selected', { hasText: 'first' }).waitFor()
  cable.pull()
  await app.page.locator('[data-track-id=second]').click()
  await tap('play')
  cable.plugIn()
  await app.hears(400)

  await far.page.locator('#now-title', { hasText: 'first' }).waitFor()
  cable.pull()
  await tap('next')
  await Promise.all([far.sees('连接中断'), sleep(2600)])
  cable.plugIn()
  await far.sees('遥控指令已过期')
  await far.sees('● 已连接')
  await tap('stop')
  await app.hears(0)
  await far.end()
  cable.end()
})

test('works in English, without storage, modal dialogs, vibration and functions of newer browsers', async () => {
  const poor = await Phone.open(link, {
    width: 360,
    height: 640,
    locale: 'en-GB',
    prepare: () => {
      for (const name of ['localStorage', 'sessionStorage']) {
        Object.defineProperty(window, name, {
          get() {
            throw new DOMException('refused', 'SecurityError')
          },
        })
      }
      const missing: [object, string][] = [
        [HTMLDialogElement.prototype, 'showModal'],
        [Navigator.prototype, 'vibrate'],
        [Element.prototype, 'animate'],
        [Element.prototype, 'setPointerCapture'],
        [window, 'visualViewport'],
        [window, 'ResizeObserver'],
        [Array.prototype, 'at'],
        [Object, 'hasOwn'],
      ]
      for (const [owner, name] of missing) delete (owner as Record<string, unknown>)[name]
    },
  })
  const { page } = poor
  await page.locator('#language').selectOption('en')
  await poor.sees('● Connected')
  await poor.tap('Send notice')
  await page.locator('.notice-composer textarea').fill('Five minutes')
  await page.locator('.notice-send').tap()
  await poor.sees('Notice sent')
  await page.locator('.notice-close').tap()
  await page.locator('.dock .notice', { hasText: 'Five minutes' }).waitFor()
  await app.sees('Five minutes')
  // The last card has no next one.
  await page.locator('.track', { hasText: 'third' }).tap()
  await page.locator('.dock [data-command="play"]').tap()
  await page.locator('#now-title', { hasText: 'third' }).waitFor()
  await page.locator('.dock [data-command="next"]').tap()
  await expect
    .poll(() => page.locator('#message').textContent())
    .toMatch(/^[^\u3400-\u9fff]+Check the desktop player/)
  await page.locator('.dock [data-command="stop"]').tap()
  expect(poor.complaints.filter((text) => !text.includes('409'))).toEqual([])
  await poor.end()
})

test('a phone whose browser is too old for the page says so', async () => {
  const old = await Phone.open(link)
  await old.page.route('**/remote.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: 'words of a later year' }),
  )
  await old.page.reload()
  await old.sees('浏览器版本过旧')
  await old.end()
})

test('finds cards, clears their marks and plays them from anywhere, until the link ends', async () => {
  const start = (options: object) =>
    app.page.evaluate((options) => window.ombrixProRemote!.start(options), options)
  await start({ internet: true })
  const status = () => app.page.evaluate(() => window.ombrixProRemote!.getStatus())
  await expect.poll(async () => (await status()).internetStatus).toBe('ready')
  const far = await Phone.open((await status()).publicUrl)
  const { page } = far
  await far.sees('● 已连接')
  const names = () => page.locator('.track .name').allTextContents()

  await page.locator('#clear-played').tap()
  await expect.poll(() => page.locator('.track[data-played="true"]').count()).toBe(0)
  await page.locator('#search').fill('SECOND')
  expect(await names()).toEqual(['second'])
  await page.locator('.track').tap()
  await page.locator('.dock [data-command="play"]').tap()
  await app.hears(600)
  await page.locator('#search').fill('')
  await page.locator('#category').selectOption({ index: 1 })
  expect(await names()).toEqual(['first', 'second', 'third'])
  await page.locator('.dock [data-command="stop"]').tap()
  await app.hears(0)
  expect(far.complaints).toEqual([])

  await start({ renew: true })
  await phone.sees('连接中断')
  expect(await phone.page.locator('#message').textContent()).toBe('连接已失效，请重新扫码')
  // The browser itself writes down each refusal, and this page goes on asking.
  await phone.page.close()
  phone.complaints.length = 0
  await far.end()
})
