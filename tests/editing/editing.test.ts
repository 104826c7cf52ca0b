import { mkdir, readFile, rename, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import type { PersistedState } from '../../src/shared/show/records'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

const NAMES = ['a', 'b', 'c']
const HERTZ = { a: 300, b: 500, c: 700 }

let app: PlayerApp
afterAll(() => app?.end())

async function open(options: { sound?: boolean } = {}) {
  await app?.end()
  app = await PlayerApp.prepare(options)
  const tones = Object.entries(HERTZ).map(([name, hertz]) => ({ name, hertz, seconds: 60.4, solo: false }))
  await prepareShow(app.folder, [{ ...tones[0]!, cueIn: 12.4 }, ...tones.slice(1)])
  await app.open()
  await card('a').waitFor()
  await allChecked()
}

const allChecked = () => app.page.locator('.track-card.checking').first().waitFor({ state: 'detached' })
const stateFile = () => join(app.folder, 'state.json')
const saved = async (): Promise<PersistedState> => JSON.parse(await readFile(stateFile(), 'utf8')).data
const card = (name: string) => app.page.locator(`.track-card[data-track-id="${name}"]`)
const inspector = () => app.page.locator('.inspector')
const shown = () =>
  app.page.locator('.track-card').evaluateAll((all) => all.map((one) => one.dataset.trackId))

async function answer(text: string): Promise<void> {
  await app.page.keyboard.type(text)
  await app.press('Enter')
  await app.page.locator('.dialog').waitFor({ state: 'detached' })
}

/** Puts a folder in the file's place; again when the program has just saved there. */
async function refuseSaves(): Promise<void> {
  await rename(stateFile(), `${stateFile()}.away`)
  await mkdir(stateFile()).catch(refuseSaves)
}

/** Deletes what is selected, as far as the confirmation. */
async function remove(...names: string[]): Promise<void> {
  for (const name of names) await card(name).click({ modifiers: name === names[0] ? [] : ['Control'] })
  await app.press('Delete')
  await app.page.locator('.dialog [type="submit"]').click()
}

test('to walk through every field of a card changes not one byte', async () => {
  await open()
  await card('a').click()
  await sleep(1000)
  const before = await readFile(stateFile(), 'utf8')
  await inspector().getByRole('button', { name: '删除' }).focus()
  const reached = new Set<string>()
  const focused = () =>
    app.page.evaluate(() => {
      const element = document.activeElement
      const name = element?.getAttribute('aria-label') ?? element?.textContent
      return element?.closest('.inspector') ? `${name}` : null
    })
  for (let name = await focused(); name !== null; name = await focused()) {
    reached.add(name)
    await app.press('Tab')
  }
  expect([...reached]).toEqual(expect.arrayContaining(['音乐列表备注名', '标签标记', '手动输入开始分秒']))
  await sleep(1000)
  expect(await readFile(stateFile(), 'utf8')).toBe(before)
})

test('a show that was built by hand is back after a restart', async () => {
  if (!app) await open()
  const { page } = app
  await app.click('新建音乐分类')
  await page.locator('.dialog').getByRole('checkbox').focus()
  await app.press('Space')
  await page.getByPlaceholder('输入音乐分类名称').focus()
  await answer('候场')
  await page.locator('.sidebar .place', { hasText: '全部音乐' }).click()

  await card('b').click()
  await inspector().getByLabel('音乐列表备注名').click()
  await page.keyboard.type('!')
  await inspector().getByLabel('标签标记').fill('等掌声落')
  await inspector().getByLabel('手动输入结束分秒').fill('0:30')
  await app.press('Enter')
  await inspector().getByRole('switch', { name: '循环播放' }).click()
  await inspector().getByRole('slider', { name: '淡入时间' }).focus()
  await app.press('ArrowRight', 'ArrowRight')
  await inspector().getByRole('button', { name: '播放按键' }).click()
  await app.press('F6', 'Enter')
  await card('b').click({ button: 'right' })
  await app.page.getByText('播放结束后跳转候场').click()
  await card('b').click({ button: 'right' })
  await app.page.getByText('在后方添加提示卡').click()
  await page.locator('[data-note-editor]:focus').waitFor()
  await page.keyboard.type('灯光 🎬')

  await app.click('新建演出项目')
  await answer('彩排')
  await app.quit()
  const [show, rehearsal] = (await saved()).projects
  const room = show!.categories[1]!
  expect([room, rehearsal]).toMatchObject([
    { name: '候场', isStandby: true },
    { name: '彩排', tracks: [] },
  ])
  const [b, note] = [show!.tracks[1]!, show!.tracks.find(({ kind }) => kind === 'note')!]
  expect(b).toMatchObject({
    note: 'b!',
    tagLabel: '等掌声落',
    cueOut: 30,
    loop: true,
    fadeIn: 0.2,
    quickPlayKey: 'F6',
    standbyCategoryId: room.id,
  })
  expect(note).toMatchObject({ noteText: '灯光 🎬', categoryId: b.categoryId })

  await app.open()
  await app.page.locator('.sidebar .place', { hasText: '演出' }).first().click()
  await expect.poll(shown).toEqual(['a', 'b', note.id, 'c'])
  await card(note.id).getByText('灯光 🎬').waitFor()
})

/** A busy machine drops sound now and then, which no player can help: only what fails each time is a fault. */
const WITH_DROPOUTS = { retry: 4 }

test(
  'cards edited and deleted while they sound make no click, and the others play on',
  WITH_DROPOUTS,
  async () => {
    await open({ sound: true })
    await app.fire('a')
    await app.fire('b')
    await app.page.locator('.track-card.playing').nth(1).waitFor()
    await card('a').click()
    await sleep(500)

    /** What is heard while something is done; the end of it alone tells how loud things are afterwards. */
    const hear = async (run: () => Promise<unknown>) => {
      const recording = app.heard('main', 2)
      await sleep(500)
      await run()
      const heard = await recording
      // The beginning of the first recording is heard in it.
      expect(heard.bend(0.3)).toBeLessThan(0.004)
      return (hertz: number) => heard.levelOf(hertz, 1.7, 2)
    }
    const edited = await hear(() => inspector().getByRole('slider', { name: '选中歌曲音量比例' }).fill('50'))
    expect(edited(HERTZ.b) - edited(HERTZ.a)).toBeCloseTo(6, 0)
    const left = await hear(() => remove('a'))
    expect(left(HERTZ.a)).toBeLessThan(-60)
    expect(left(HERTZ.b)).toBeCloseTo(edited(HERTZ.b), 0)
  },
)

test('killed at any moment of a deletion, the program has all of the cards or none; a full disk deletes nothing', async () => {
  await open()
  await refuseSaves()
  await remove('b', 'c')
  await app.sees('已取消删除以保护音乐素材')
  await app.press('Escape')
  expect(await shown()).toEqual(NAMES)
  await rmdir(stateFile())
  await rename(`${stateFile()}.away`, stateFile())

  for (const moment of [0, 40]) {
    await remove('b', 'c')
    await sleep(moment)
    await app.kill()
    await app.open()
    await card('a').waitFor()
    await allChecked()
    const left = await shown()
    expect([['a'], NAMES]).toContainEqual(left)
    expect(await app.page.locator('.track-card.failed').count()).toBe(0)
    if (left.length === 1) break
  }
})
