/*
 * Takes songs between real phone pages and a running player in both directions: uploads pass
 * through the inbox and become cards or are removed, and a shared card is downloaded by a phone.
 * All tests use one player and run in order, so each has to leave the inbox empty and the last one
 * counts from the cards that exist by then. Every test needs a network and is skipped without one.
 */
import { createHash } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { makeTone } from '../../src/desktop/media/testing/tones'
import { type Cable, layCable } from '../harness/cable'
import { hasNetwork } from '../harness/has-network'
import { prepareShow } from '../harness/library'
import { Phone } from '../harness/phone'
import { PlayerApp } from '../harness/player-app'
import { invitationOf, songStatus } from '../harness/song-phone'

let app: PlayerApp
let phone: Phone
let cable: Cable
/**
 * Puts the made songs beside the player's folder, not into it.
 */
const file = (name: string) => join(app.folder, '..', name)

beforeAll(async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [{ name: 'first', hertz: 400, seconds: 90 }])
  await app.open()
  await app.page.locator('[data-track-id=first]:not(.checking)').waitFor()
})
afterEach(async () => {
  const close = panel().getByLabel('收起')
  // `isVisible` answers at once, so a panel that a test has already closed costs no waiting. One
  // left open would still be there for the next test.
  if (await close.isVisible()) await close.click()
})
afterAll(async () => {
  await phone?.end()
  cable?.end()
  await app?.end()
})

const panel = () => app.page.locator('.song-panel')
/**
 * Cards that came through the inbox have ids starting with `inbox-`; the prepared card `first`
 * isn't counted.
 */
const cards = () => app.page.locator('.track-card[data-track-id^=inbox-]')

async function openReceiving(): Promise<string> {
  await app.click('更多添加选项')
  await app.click('扫码收歌')
  // The drawn code shows that receiving has begun, and only then is the link asked for.
  await panel().locator('.song-code svg').waitFor()
  return invitationOf(app.page, 'receive')
}

const row = (name: string) => phone.page.locator('#files li', { hasText: name })
const says = (name: string, text: string) => row(name).getByText(text).waitFor()

test.skipIf(!hasNetwork)(
  'songs and videos from a phone arrive once, and become cards that sound',
  async () => {
    const link = await openReceiving()
    const { hostname, port } = new URL(link)
    cable = await layCable(Number(port), hostname, hostname)
    // The phone reaches the player through the cable, which lets the test break the connection
    // later on.
    phone = await Phone.open(link, { cable })
    const song = await makeTone(file('合唱.wav'), { frequency: 600, seconds: 20 })
    // Four seconds of plain colour at five frames a second, 20 frames in all, give the `.mov` a
    // picture beside its sound.
    const picture = '-f lavfi -i color=size=64x64:rate=5:duration=4'
    const video = await makeTone(file('彩排.mov'), { frequency: 800, seconds: 4, with: picture })
    // The content is ordinary wav sound; only the name says pdf.
    const none = await makeTone(file('list.pdf'), { seconds: 0.1, output: '-f wav' })

    await phone.page.locator('#send').waitFor()
    const session = await phone.page.context().newCDPSession(phone.page)
    // The limit is in bytes per second, and -1 lifts it. Slowed down, the first song is still on
    // its way while the rows are read and the line is cut.
    const speed = (uploadThroughput: number) =>
      session.send('Network.emulateNetworkConditions', {
        ...{ offline: false, latency: 0, downloadThroughput: -1 },
        uploadThroughput,
      })
    await speed(400_000)
    await phone.page.locator('#local').setInputFiles([song, video, none])
    await says('list.pdf', '暂不支持该格式')
    await says('合唱.wav', '正在传送')
    await says('彩排.mov', '等待传送')
    // The video's button is tapped while it waits and again once the line is back; its arrival is
    // expected only after that.
    await row('彩排.mov').getByRole('button').tap()
    // The browser tries once more by itself.
    const breaks = async () => {
      cable.cut()
      return row('合唱.wav').innerText()
    }
    // Each poll cuts the line again before it reads the row, so the browser's own second attempt
    // is broken too.
    await expect.poll(breaks).toContain('连接中断')
    await speed(-1)
    await row('合唱.wav').getByRole('button').tap()
    await row('彩排.mov').getByRole('button').tap()
    await says('合唱.wav', '已送达演出电脑')
    await says('彩排.mov', '音轨已提取，已送达演出电脑')
    // The exact list proves that the broken upload left no second entry, and that only the sound
    // of the video was kept, as `.m4a`.
    expect((await songStatus(app.page)).inbox.map(({ name }) => name)).toEqual(['合唱.wav', '彩排.m4a'])

    await panel().getByText('全选').click()
    await panel().getByText('加入所选分类').click()
    await expect.poll(() => cards().count()).toBe(2)
    await expect.poll(async () => (await songStatus(app.page)).inbox).toEqual([])
    await panel().locator('.song-actions input').press('Escape')
    await panel().waitFor({ state: 'detached' })
    // Playing the cards ties place to content: the first must sound at 600 Hz, the second at 800.
    for (const [at, hertz] of [600, 800].entries()) {
      await cards().nth(at).dblclick()
      await app.hears(hertz)
    }
    await app.press('Escape')
  },
)

test.skipIf(!hasNetwork)('phones that send at once wait for each other, and nobody taps twice', async () => {
  const link = await openReceiving()
  const guests = await Promise.all([1, 2, 3].map(() => Phone.open(link)))
  try {
    const songs = await Promise.all(
      [1, 2].map((part) => makeTone(file(`合影 ${part}.wav`), { frequency: 500 * part, seconds: 10 })),
    )
    // Counts the rows with this text on each phone, one number per phone.
    const rows = (text: string) =>
      Promise.all(guests.map(({ page }) => page.locator('#files li', { hasText: text }).count()))
    for (const { page } of guests) {
      await page.locator('#send').waitFor()
      const session = await page.context().newCDPSession(page)
      const slowly = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 1_000_000 }
      await session.send('Network.emulateNetworkConditions', slowly)
    }
    for (const { page } of guests) await page.locator('#local').setInputFiles(songs)
    // With three phones and one upload at a time, the last in line has two files ahead. It is
    // enough that some phone shows this on exactly one row.
    await expect.poll(() => rows('前面还有 2 个文件')).toContain(1)
    // Six uploads follow one another at the slowed speed, hence the longer limit. `[2, 2, 2]`
    // means that both songs of every phone have arrived.
    await expect.poll(() => rows('已送达演出电脑'), { timeout: 40_000 }).toEqual([2, 2, 2])
    await panel().getByText('全选').click()
    await panel().getByText('移除所选歌曲').click()
    await expect.poll(async () => (await songStatus(app.page)).inbox).toEqual([])
  } finally {
    await Promise.all(guests.map((guest) => guest.end()))
  }
})

test.skipIf(!hasNetwork)(
  'a phone fetches shared songs byte for byte, until the operator ends it',
  async () => {
    const allows = panel().locator('.song-actions input')
    const share = async () => {
      await app.page.locator('[data-track-id=first]').click({ button: 'right' })
      await app.click('扫码取歌')
      await panel().locator('.song-files li').waitFor()
    }
    await openReceiving()
    await allows.check()
    await share()
    const link = await invitationOf(app.page, 'share')
    const guest = await Phone.open(link)
    try {
      // Waiting starts before the tap, or a quick download could be missed.
      const waiting = guest.page.waitForEvent('download')
      await guest.tap('下载')
      const download = await waiting
      expect(download.suggestedFilename()).toBe('first.wav')
      const content = await readFile(await download.path())
      // The store names each file by its bytes.
      const name = `${createHash('sha256').update(content).digest('hex')}.wav`
      // Finding the hash of the download among the stored names shows that the phone received the
      // very bytes of the store.
      expect(await readdir(join(app.folder, 'media'))).toContain(name)
      await app.click('结束分享')
      await app.sees('分享已结束')
      await guest.page.reload()
      await guest.sees('二维码已失效，请向音控师获取新码')

      // Shared once more, to see that unticking the box in the receiving view ends a running share
      // as well.
      await share()
      await openReceiving()
      await allows.uncheck()
      await expect.poll(async () => (await songStatus(app.page)).share).toBeNull()
    } finally {
      await guest.end()
    }
  },
)

test.skipIf(!hasNetwork)(
  'a player that dies in the middle of an import loses no song and has none twice',
  async () => {
    const link = await openReceiving()
    // Only the phone held in `phone` is ended after the tests, so the earlier one has to go before
    // it is replaced.
    await phone?.end()
    phone = await Phone.open(link)
    const song = await makeTone(file('最后.wav'), { frequency: 700, seconds: 5 })
    await phone.page.locator('#local').setInputFiles(song)
    await says('最后.wav', '已送达演出电脑')
    // Cards from the first test may still be there, so the count is compared with this one and not
    // with a fixed number.
    const before = await cards().count()
    await panel().getByText('全选').click()
    await panel().getByText('加入所选分类').click()
    await expect.poll(() => cards().count()).toBe(before + 1)
    await app.kill()
    await app.open()
    await app.page.locator('[data-track-id=first]:not(.checking)').waitFor()
    // The kill may come before or after the song has left the inbox. If it is still there, it is
    // added again, and that must not make a second card: from 2 cards, both ways end at 3.
    if ((await songStatus(app.page)).inbox.length > 0) {
      await app.page.getByText('收到 1 首').click()
      await panel().getByText('全选').click()
      await panel().getByText('加入所选分类').click()
      await expect.poll(async () => (await songStatus(app.page)).inbox).toEqual([])
    }
    await expect.poll(() => cards().count()).toBe(before + 1)
  },
)
