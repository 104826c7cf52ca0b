import type { Page } from 'playwright-core'
import { invitationOf, sendSong, songStatus } from '../harness/song-phone'
import type { Scene } from './scenes'
import { card } from './transport-scenes'

const SONGS = [
  { name: '童声合唱 · 伴奏最终版.wav', bytes: 9_400_000 },
  { name: '颁奖视频 2026-12-31 彩排现场录像（第三遍，带观众掌声）.mp3', bytes: 3_100_000 },
  { name: '来歌.flac', bytes: 600_000 },
]

async function openReceiving(page: Page) {
  await page.getByRole('button', { name: /更多添加选项|More add options/ }).click()
  await page.getByRole('button', { name: /扫码收歌|Receive songs by QR/ }).click()
  await page.locator('.song-code svg').waitFor()
}

/** Answers the scale before. */
const scaleTo = (page: Page, scale: string) =>
  page.evaluate((next) => {
    const { style } = document.documentElement
    const before = style.getPropertyValue('--scale')
    style.setProperty('--scale', next)
    return before
  }, scale)

/** With songs that wait for the operator. */
const receive: Scene['arrange'] = async (page) => {
  // In a small window at a large scale the menu has no room; the panel does.
  const scale = await scaleTo(page, '0.8')
  await openReceiving(page)
  await scaleTo(page, scale)
  const link = await invitationOf(page, 'receive')
  for (const { name, bytes } of SONGS) await sendSong(link, name, new Uint8Array(bytes))
  await page.locator('.song-files .choice').nth(1).click()
  return async () => {
    for (const { id } of (await songStatus(page)).inbox) {
      await page.evaluate((song) => window.ombrixSongTransfer!.remove(song), id)
    }
    await close(page)
  }
}

async function close(page: Page) {
  await page.evaluate(async () => {
    await window.ombrixSongTransfer!.stop('receive')
    await window.ombrixSongTransfer!.stop('share')
  })
  await page.locator('.song-panel > header .button').click()
}

export const SONGS_SCENES: readonly Scene[] = [
  { name: 'songs-receive', arrange: receive },
  { name: 'songs-receive-scale-80', scale: 80, arrange: receive },
  { name: 'songs-receive-scale-150', scale: 150, arrange: receive },
  { name: 'songs-receive-small-scale-200', width: 1040, height: 700, scale: 200, arrange: receive },
  {
    name: 'songs-code',
    async arrange(page) {
      await openReceiving(page)
      await page.locator('.song-code').click()
      return async () => {
        await page.keyboard.press('Escape')
        await close(page)
      }
    },
  },
  {
    name: 'songs-share',
    async arrange(page) {
      await openReceiving(page)
      const allows = page.locator('.song-actions input')
      await allows.check()
      await card(page, '颁奖背景乐').click({ button: 'right' })
      await page.getByRole('button', { name: /扫码取歌|Share songs by QR/ }).click()
      await page.locator('.song-files').waitFor()
      return async () => {
        await close(page)
        await openReceiving(page)
        await allows.uncheck()
        await close(page)
      }
    },
  },
]
