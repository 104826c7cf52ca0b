/*
 * Runs the real player beside an online service of its own, and tests both ways in which songs get
 * their lyrics: from a folder of LRC files and from that service. Both tests use one player, which
 * the first kills and opens again, so they run in this order and the second starts with the links
 * of the first. `saved` reads the state on disk, and so tells what was written, not what the page
 * shows.
 */
import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Project } from '../../src/shared/show/records'
import { prepareShow } from '../harness/library'
import { OnlineLyricsRoutes } from '../harness/online-lyrics'
import { OnlineService } from '../harness/online-service'
import { PlayerApp } from '../harness/player-app'

/**
 * `Twin` has two files that fit and waits for a choice by hand. `Song (Live)` meets only
 * `Song.lrc`, which must not be linked to it.
 */
const SONGS = ['晴天', '海边来信', 'Letter', 'Twin', 'Song (Live)']
/** More than a test waits for: each takes the better part of a second. */
const FOUND = Array.from({ length: 26 }, (_, at) => `Anthem ${String.fromCharCode(65 + at)}`)

let app: PlayerApp
let service: OnlineService
beforeAll(async () => {
  const songs = FOUND.map((title) => ({ title, artist: 'Choir', duration: 20 }))
  // The service comes first, as the player is given its address in the environment. The show is
  // likewise written before the player opens it.
  service = await OnlineService.open(new OnlineLyricsRoutes(songs).routes)
  app = await PlayerApp.prepare({ sound: true, environment: { OMBRIX_SERVICE: service.address } })
  // The artist in the name spares a look into each file.
  const names = [...SONGS, ...FOUND.map((title) => `Choir - ${title}`)]
  await prepareShow(
    app.folder,
    names.map((name, at) => ({ name, hertz: 300 + at * 20, seconds: 20, loop: true })),
  )
  await app.open()
})
afterAll(async () => {
  // After a failed start either may be undefined; the error of the start then remains the one that
  // is told.
  await app?.end()
  await service?.end()
})

const line = (text: string) => `[00:01.00]${text}\n[00:02.00]again`

/** Lyrics files as they are found in the world. */
async function prepareFiles(): Promise<void> {
  const folder = join(app.folder, '..', 'Music')
  await mkdir(join(folder, '更多', 'deep'), { recursive: true })
  const write = (name: string, content: string | Buffer) => writeFile(join(folder, name), content)
  await write('晴天.lrc', line('阳光'))
  // "海边" in GB18030
  await write('更多/海边来信.lrc', Buffer.concat([Buffer.from('[00:01]'), Buffer.from('baa3b1df', 'hex')]))
  // Several differences at once from the card `Letter`: two folders down, a number in front, small
  // letters, the ending in capitals, and UTF-16 with its byte order mark.
  await write('更多/deep/01 letter.LRC', Buffer.from(`\ufeff${line('Dear')}`, 'utf16le'))
  await write('Twin.lrc', line('one'))
  await write('02. twin.lrc', line('two'))
  await write('Song.lrc', line('studio'))
  // Four bytes cut to three, which leaves half a character at the end.
  await write('half.lrc', Buffer.from('\ufeffx', 'utf16le').subarray(0, 3))
  // One byte more than the 1 MB that is allowed.
  await write('huge.lrc', Buffer.alloc(2 ** 20 + 1, 'x'))
  await symlink(join(folder, 'Song.lrc'), join(folder, 'link.lrc'))
}

const openPage = async () => {
  await app.page.locator('.feature-row button', { hasText: '歌词' }).click()
  await app.page.locator('.lyrics-settings').waitFor()
}

/** The first line that each card of the saved show has. */
async function saved(): Promise<Record<string, string>> {
  const { data } = JSON.parse(await readFile(join(app.folder, 'state.json'), 'utf8'))
  const tracks = (data.projects as Project[]).flatMap((project) => project.tracks)
  return Object.fromEntries(
    tracks.filter((card) => card.lyrics).map((card) => [card.id, card.lyrics!.lines[0]!.text]),
  )
}

test('a folder of LRC files finds its songs, and links, timing and switch outlive a kill', async () => {
  await prepareFiles()
  await openPage()
  const { page } = app
  await app.click('导入 LRC')
  await app.click('选择当前文件夹')
  await app.click('确认导入')
  // Of eight real files six can be read, while `half.lrc` and `huge.lrc` are refused; the symbolic
  // link counts in neither number. The three new links are 晴天, 海边来信 and Letter.
  await app.sees('已读取 6 份歌词。本次新增关联 3 首。')
  await app.sees('其中 1 首有多个候选，请手动确认。')
  const problem = await page.locator('.lyrics-settings [role="alert"]').textContent()
  expect(problem).toContain('2 份歌词未导入：')
  expect(problem).toContain('huge.lrc：文件超过 1 MB，已跳过')

  await page.locator('.lyrics-songs .place', { hasText: 'Twin' }).click()
  await page.getByLabel('关联歌词').focus()
  await page.getByLabel('关联歌词').selectOption({ label: '02. twin.lrc' })
  await app.click('歌词延后 0.1 秒')
  await page.getByRole('switch', { name: '开启歌词' }).click()
  await page.getByRole('switch', { name: '开启歌词', checked: true }).waitFor()
  const links = { 晴天: '阳光', 海边来信: '海边', Letter: 'Dear', Twin: 'two' }
  // Waits until the links are on disk, since a kill leaves no time to write them. Cards without
  // lyrics are left out of `saved`, so the comparison also proves that `Song (Live)` got none.
  await expect.poll(saved).toEqual(links)

  await app.kill()
  await app.open()
  await openPage()
  // The page from before belonged to the killed process, so from here on it is taken from `app`
  // again.
  await app.page.getByRole('switch', { name: '开启歌词', checked: true }).waitFor()
  await app.page.locator('.lyrics-songs .place', { hasText: 'Twin' }).click()
  await expect.poll(() => app.page.getByLabel('歌词偏移秒数').inputValue()).toBe('0.1')
  await app.press('Escape')
})

test('lyrics are found online while music plays; a run that was stopped goes on where it was', async () => {
  const { page } = app
  // The button is named differently for a new run and for one that goes on. The locator looks it
  // up at each click, so it fits both.
  const search = page.getByRole('button', { name: /^(在线自动匹配|继续在线匹配)$/ })
  // Requests without a title add nothing to the list.
  const asked = () => service.requests.flatMap(({ body }) => (body as { title?: string }).title ?? [])
  await app.fire('晴天')
  await openPage()
  await search.click()
  // Stops early enough that some of the 26 anthems are left for the second run.
  await app.sees('已匹配 8')
  const playing = await app.heard('main', 1)
  // 晴天 sounds at 300 hertz, so each quarter of the second has to give 30. The next song, at 320,
  // would give 32, and a gap would not give 30 either.
  expect([0, 0.25, 0.5, 0.75].map((at) => Math.round(playing.pitch(at, at + 0.25) / 10))).toEqual([
    30, 30, 30, 30,
  ])
  await app.click('停止在线匹配')
  await app.sees('匹配已停止，可继续上次进度')
  const found = asked()
  await expect.poll(async () => Object.keys(await saved()).length).toBeGreaterThan(7)

  await search.click()
  // The lock must meet a run that is under way, so a further title has to be asked for first.
  await expect.poll(() => asked().length).toBeGreaterThan(found.length)
  // The dialog covers it; phones and keys reach it all the same.
  await page.getByRole('button', { name: '演出锁' }).dispatchEvent('click')
  await app.sees('请先解除演出锁或退出跟随，再修改歌词关联。')
  await app.sees('匹配已停止，可继续上次进度')
  // No title was asked for twice over both runs: the second went on and did not begin again.
  expect(new Set(asked()).size).toBe(asked().length)
})
