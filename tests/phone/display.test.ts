import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { note } from '../../src/shared/testing/cards'
import { prepareShow } from '../harness/library'
import { letPhonesIn, Phone } from '../harness/phone'
import { PlayerApp } from '../harness/player-app'

const text = (id: string, slot: number, noteText: string, more: object = {}) =>
  note(id, { categoryId: 'category', slot, noteText, noteRuns: [{ text: noteText }], ...more } as object)

let app: PlayerApp
let phone: Phone
let links: { remote: string; display: string }

beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(
    app.folder,
    [
      { name: 'first', hertz: 400, seconds: 60, slot: 0, cueIn: 10, cueOut: 30 },
      { name: 'second', hertz: 600, seconds: 60, slot: 2 },
    ],
    {
      name: '第二十三届全市中小学生合唱艺术节闭幕式暨颁奖晚会',
      tracks: [
        text('curtain', 1, 'Curtain, please', { stageAssistantAutoSend: true }),
        text('evening', 3, '1. Choir', { kind: 'program', programName: 'Evening' }),
      ],
    },
  )
  await app.open()
  await app.page.locator('[data-track-id=second]:not(.checking)').waitFor()
  links = await letPhonesIn(app)
  phone = await Phone.open(links.display)
  await phone.sees('已连接')
})
afterAll(async () => {
  await phone?.end()
  await app?.end()
})
afterEach(() => expect(phone.complaints).toEqual([]))

const show = (selector: string) => phone.page.locator(selector)
const digits = (page = phone.page, selector = '[data-clock="primary"] .whole') =>
  page.evaluate((selector) => {
    const [minutes, seconds] = document.querySelector(selector)!.textContent!.match(/\d\d/g)!
    return Number(minutes) * 60 + Number(seconds)
  }, selector)

test('clocks, range, level and warning are those of the window, and run on between two answers', async () => {
  await app.fire('first')
  await app.hears(400)
  await phone.sees('正在播放')
  await expect.poll(() => show('.range').textContent()).toBe('IN 00:10OUT 00:30')
  await expect
    .poll(async () =>
      Math.abs(
        (await digits()) - (await digits(app.page, '.stage-clock > .primary, .stage-clock > :last-child')),
      ),
    )
    .toBeLessThanOrEqual(1)
  await expect.poll(() => show('.readout').first().textContent()).toMatch(/^−\d+$/)

  await phone.tap('显示设置')
  await show('[data-prefer="precise"]').check()
  await phone.tap('完成')
  const readings = await phone.page.evaluate(async () => {
    const seen = new Set<string>()
    const end = performance.now() + 1000
    while (performance.now() < end) {
      seen.add(document.querySelector('[data-clock="primary"] small')!.textContent!)
      await new Promise(requestAnimationFrame)
    }
    return seen.size
  })
  expect(readings).toBeGreaterThan(15)
  await expect.poll(() => show('#page').getAttribute('data-ending')).toBe('true')
  expect(await digits()).toBeLessThanOrEqual(15)
})

test('a cue to the assistants arrives, is confirmed by name, and stays so after a reload', async () => {
  await app.page.locator('[data-track-id=curtain]').click({ button: 'right' })
  await app.click('发送给台助')
  await phone.sees('新消息')
  await show('#cue-button').tap()
  await phone.sees('Curtain, please')
  await phone.tap('收到')
  // Without a name the settings ask for one.
  await show('#name-field').fill('Stage left')
  await phone.tap('完成')
  await phone.tap('收到')
  await phone.sees('电脑已收到你的确认')
  await app.sees('Stage left')
  await phone.page.reload()
  await phone.sees('已确认收到')
  await show('#cue-button').tap()
})

test('a notice covers the waveform until this screen puts it away', async () => {
  await phone.tap('发送通知')
  await show('.notice-composer textarea').fill('Five minutes')
  await show('.notice-send').tap()
  await phone.sees('通知已发送')
  await show('.notice-close').tap()
  await phone.sees('Stage left：Five minutes')
  await app.sees('Stage left：Five minutes')
  await phone.tap('收起')
  await show('.wave > .notice').waitFor({ state: 'hidden' })
  await phone.page.reload()
  await phone.sees('已连接')
  expect(await show('.wave > .notice').isHidden()).toBe(true)
  await app.sees('Stage left：Five minutes')
})

test('the only programme sheet of the show opens at once', async () => {
  await phone.tap('节目单')
  await phone.sees('1. Choir')
  await phone.tap('关闭节目单')
})

/** What can be seen and not be hit: it lies beyond the edge, or is smaller than a thumb. */
const outOfReach = () =>
  Array.from(document.querySelectorAll('button, select, input:not([type="checkbox"])'))
    .filter((control) => control.checkVisibility() && getComputedStyle(control).pointerEvents !== 'none')
    .filter((control) => {
      const { left, right, width, height } = control.getBoundingClientRect()
      return left < 0 || right > innerWidth || width < 43.5 || height < 43.5
    })
    .map((control) => control.id || control.textContent?.trim())

test.each([
  { link: 'display', opener: '#programme-button' },
  { link: 'display', opener: '#settings-button' },
  { link: 'remote', opener: '.dock [data-volume="right"]' },
  { link: 'remote', opener: '#notice-button' },
] as const)(
  'a thumb reaches all of a small phone’s $link after $opener, however long names are',
  async (page) => {
    const small = await Phone.open(links[page.link], { width: 360, height: 640, locale: 'en' })
    await small.page.locator(page.opener).tap()
    const missed = await small.page.evaluate(outOfReach)
    await small.end()
    expect(missed).toEqual([])
  },
)

test('without a connection nothing says that music plays', async () => {
  await app.fire('second')
  await expect.poll(() => show('#spectrum-state').textContent()).toBe('LIVE')
  await phone.page.context().setOffline(true)
  await phone.sees('连接中断')
  await expect.poll(() => show('#spectrum-state').textContent()).toBe('无信号')
  expect(await show('#play-state').textContent()).toBe('断线前在播')
  await phone.page.context().setOffline(false)
  await phone.sees('正在播放')
  // The browser itself writes down each request that found no network.
  phone.complaints.length = 0
})

test('an ended link is told, and asked no more', async () => {
  await app.page.evaluate(() => window.ombrixProRemote!.start({ renew: true }))
  await phone.sees('请重新扫描电脑上的看板二维码。')
  let asked = 0
  phone.page.on('request', () => (asked += 1))
  await phone.page.waitForTimeout(1000)
  expect(asked).toBe(0)
  // The browser itself writes down each refusal.
  expect(phone.complaints.splice(0).every((complaint) => complaint.includes('401'))).toBe(true)
})
