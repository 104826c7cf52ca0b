/*
 * Drives the player's window through imports by button, by drop and with cancellation, and checks
 * what is heard, shown and saved. One app, one set of choosers and one music folder serve the
 * tests in turn, so cards and files of an earlier test are still there in a later one. Tones are
 * made in the music folder and handed to the window; the saved library is read straight from the
 * data folder of the app.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeTone } from '../../src/desktop/media/testing/tones'
import type { PersistedState } from '../../src/shared/show/records'
import { isLoadablePersistedState } from '../../src/shared/show/saved/library-check'
import { type Choosers, fakeChoosers } from '../harness/choosers'
import { dropFiles } from '../harness/files'
import { writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'
import { makeSongs } from '../harness/songs'

let music: string
let choosers: Choosers
let app: PlayerApp
beforeAll(async () => {
  music = await mkdtemp(join(tmpdir(), 'music-'))
  choosers = await fakeChoosers()
  app = await PlayerApp.prepare({ sound: true, environment: choosers.environment })
  // Written between prepare and open, so the player finds the setting when it starts. The tests
  // start their cards with a double click and depend on it.
  await writePreferences(app.folder, { doubleClickPlay: true })
  await app.open()
})
afterAll(async () => {
  // The optional calls let the cleanup go on to the music folder when the setup failed before the
  // app or the choosers were there.
  await Promise.all([app?.end(), choosers?.end()])
  await rm(music, { recursive: true, force: true })
})

const tone = (name: string, frequency: number) => makeTone(join(music, name), { seconds: 20, frequency })

/** A card by its title, once its file is proven to play. */
async function readyCard(title: string) {
  // The text matches as a part of the card, so a title must not occur in another card. The locator
  // is looked up anew at each use and survives a redraw of the list.
  const card = app.page.locator('.track-card', { hasText: title })
  await card.getByText('就绪').waitFor()
  return card
}

async function savedLibrary(): Promise<PersistedState> {
  return JSON.parse(await readFile(join(app.folder, 'state.json'), 'utf8')).data
}

test('music comes in by the button and by a drop, plays, and is back after a restart', async () => {
  // Two frequencies far apart, so that hearing 300 or 800 Hz tells which of the two cards plays.
  const [opening, finale] = await Promise.all([tone('opening.mp3', 300), tone('finale.wav', 800)])
  await app.click('添加音乐')
  const menu = await app.window('选择音乐文件')
  await choosers.answer(opening)
  await menu.getByText('选择音乐文件').click()
  // The drop lands a quarter of the way into the card, on its left half, which puts the new card
  // before it. That is why the finale ends up in slot 0 and the opening in slot 1.
  const { x, y, width, height } = (await (await readyCard('opening')).boundingBox())!
  await dropFiles(app.page, [finale], { x: x + width / 4, y: y + height / 2 })
  await (await readyCard('finale')).dblclick()
  await app.hears(800)

  // A kill leaves no time for a last save, so both tracks must be in the file before it.
  await until('the save', async () => (await savedLibrary()).projects[0]!.tracks.length === 2)
  await app.kill()
  await app.open()
  await (await readyCard('opening')).dblclick()
  await app.hears(300)
  const library = await savedLibrary()
  expect(isLoadablePersistedState(library)).toBe(true)
  expect(library.projects[0]!.tracks.map(({ title, allSlot }) => [title, allSlot])).toEqual([
    ['finale', 0],
    ['opening', 1],
  ])
})

test('what can not be played is named with its reason, and stops nothing', async () => {
  const noise = join(music, 'noise.mp3')
  await writeFile(noise, 'no music at all')
  await dropFiles(app.page, [noise, await tone('converted.aiff', 500)])
  await readyCard('converted')
  await app.sees('noise.mp3：无法完整解码此音频')
})

/** The process of the player that reads what lies elsewhere. */
async function reader(): Promise<number | undefined> {
  const { pid } = app.process.child
  const ids = (await readFile(`/proc/${pid}/task/${pid}/children`, 'utf8')).trim().split(' ')
  // A child may end between the listing and this read; it then counts as a process without a name.
  // The names keep the order of the ids, which the search by index below needs.
  const names = await Promise.all(ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')))
  return ids.map(Number).find((_, at) => names[at]?.startsWith('Ombrixlive Files'))
}

test('a folder that stops answering holds up neither the show nor its own cancellation', async () => {
  const beside = await tone('beside.wav', 600)
  await dropFiles(app.page, [beside])
  const card = await readyCard('beside')
  // SIGSTOP can't be caught: the process stays alive but answers nothing, like a network drive
  // that hangs. Nothing in this test wakes it again, so the drops that follow have to get by
  // without its answer.
  process.kill((await reader())!, 'SIGSTOP')
  await dropFiles(app.page, [await tone('far away.wav', 700)])
  await card.dblclick()
  await app.hears(600)
  await app.click('取消导入')
  await app.sees('已取消导入')
  await dropFiles(app.page, [join(music, 'far away.wav')])
  await readyCard('far away')
})

test('a cancelled import keeps what is in, and the window closes during the next one', async () => {
  const songs = await makeSongs(join(music, 'Act 1'), 60)
  const category = app.page.locator('.place', { hasText: 'Act 1' })
  const { x, y } = (await app.page.locator('.place', { hasText: '结束音乐' }).boundingBox())!
  await dropFiles(app.page, [songs], { x: x + 20, y: y + 10 })
  await category.waitFor()
  await app.click('取消导入')
  await app.sees('已取消导入，已完成的音乐已保留')

  // The first category is still there with what it got, so the same folder comes in again under a
  // name with a number.
  await dropFiles(app.page, [songs], { x: x + 20, y: y + 10 })
  await app.page.locator('.place', { hasText: 'Act 1 (2)' }).waitFor()
  await app.quit()
  const { categories, tracks } = (await savedLibrary()).projects[0]!
  // Counts the tracks in the last two categories, the cancelled import and the one cut off by
  // closing. Sizes of 12 and 9 out of 60 songs would pass, as the smaller one has to reach 8.
  const sizes = categories
    .slice(-2)
    .map(({ id }) => tracks.filter(({ categoryId }) => categoryId === id).length)
  expect(Math.min(...sizes)).toBeGreaterThanOrEqual(8)
  expect(await app.leftProcesses()).toEqual([])
})
