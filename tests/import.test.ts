import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeTone } from '../src/desktop/media/testing/tones'
import { isLoadablePersistedState } from '../src/shared/show/library-check'
import type { PersistedState } from '../src/shared/show/records'
import { chooseFiles, dropFiles } from './harness/files'
import { writePreferences } from './harness/library'
import { PlayerApp } from './harness/player-app'
import { until } from './harness/processes'

let music: string
let app: PlayerApp
beforeAll(async () => {
  music = await mkdtemp(join(tmpdir(), 'music-'))
  app = await PlayerApp.prepare({ sound: true })
  await writePreferences(app.folder, { doubleClickPlay: true })
  await app.open()
})
afterAll(async () => {
  await app?.end()
  await rm(music, { recursive: true, force: true })
})

const tone = (name: string, frequency: number) => makeTone(join(music, name), { seconds: 20, frequency })

/** A card by its title, once its file is proven to play. */
async function readyCard(title: string) {
  const card = app.page.locator('.track-card', { hasText: title })
  await card.getByText('就绪').waitFor()
  return card
}

async function savedLibrary(): Promise<PersistedState> {
  return JSON.parse(await readFile(join(app.folder, 'state.json'), 'utf8')).data
}

test('music comes in by the button and by a drop, plays, and is back after a restart', async () => {
  const [opening, finale] = await Promise.all([tone('opening.mp3', 300), tone('finale.wav', 800)])
  await app.click('添加音乐')
  const menu = await app.window('选择音乐文件')
  await chooseFiles(app.page, [opening], () => menu.getByText('选择音乐文件').click())
  const { x, y, width, height } = (await (await readyCard('opening')).boundingBox())!
  await dropFiles(app.page, [finale], { x: x + width / 4, y: y + height / 2 })
  await (await readyCard('finale')).dblclick()
  expect((await app.heard('main', 1)).pitch(0.5)).toBeCloseTo(800, -1)

  await until('the save', async () => (await savedLibrary()).projects[0]!.tracks.length === 2)
  await app.kill()
  await app.open()
  await (await readyCard('opening')).dblclick()
  expect((await app.heard('main', 1)).pitch(0.5)).toBeCloseTo(300, -1)
  const library = await savedLibrary()
  expect(isLoadablePersistedState(library)).toBe(true)
  expect(library.projects[0]!.tracks.map(({ title, allSlot }) => [title, allSlot])).toEqual([
    ['finale', 0],
    ['opening', 1],
  ])
})
