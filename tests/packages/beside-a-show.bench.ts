/*
 * Measures the time from a double click to the sound of a card, first on its own, then while a
 * show is exported and while it is imported again. The library holds short cues to start and long
 * files that make the package big. A hook in the page notes when sound begins, and the middle of
 * the measured times is compared with the quiet case.
 */
import { randomBytes } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { chunk, formatChunk, wavFile } from '../../src/desktop/media/testing/wav'
import { type Choosers, fakeChoosers } from '../harness/choosers'
import { dropFiles } from '../harness/files'
import { musicCard, StoredMusic, writeLibrary, writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

declare global {
  interface Window {
    soundsSince: number
  }
}

const MB = 1024 ** 2
const STARTS = 15
const AT_MOST = 1.2

let folder: string
let choosers: Choosers
let app: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'beside-'))
  choosers = await fakeChoosers()
  app = await PlayerApp.prepare({ sound: true, environment: choosers.environment })
  const music = new StoredMusic(app.folder)
  // At 48,000 samples a second, the 192,000 bytes used below for a second allow 4 bytes for each
  // sample. A cue of 2 MB thus lasts about 10.9 seconds and a long file of 50 MB about 273.
  const wav = (bytes: number) => wavFile([formatChunk({ rate: 48_000 }), chunk('data', randomBytes(bytes))])
  const card = async (name: string, bytes: number, categoryId: string) =>
    musicCard(name, { mediaId: await music.add(name, wav(bytes)), duration: bytes / 192_000, categoryId })
  const tracks = []
  for (let at = 0; at < STARTS; at += 1) tracks.push(await card(`cue ${at}`, 2 * MB, 'cues'))
  // Together 1,200 MB of random bytes, which don't compress, so export and import stay busy while
  // the cues are measured.
  for (let at = 0; at < 24; at += 1) tracks.push(await card(`long ${at}`, 50 * MB, 'long'))
  const categories = ['cues', 'long'].map((id) => ({ id, name: id, color: '#11a99a' }))
  await writeLibrary(app.folder, [{ id: 'show', name: 'Show', categories, tracks }], {
    activeCategoryId: 'cues',
    columns: 5,
  })
  // Comes after the last file was added, so that the index can name them all.
  await music.writeIndex()
  await writePreferences(app.folder, { doubleClickPlay: true })
  await app.open()
  // An init script runs before the page's own scripts, but only from the next load on, hence the
  // reload below. It wraps play and passes the call on, so the player behaves as before.
  await app.page.addInitScript(() => {
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      const told = () => {
        window.soundsSince = performance.now()
      }
      this.addEventListener('playing', told, { once: true })
      return play.call(this)
    }
  })
  await app.page.reload()
  // Waits until there are cards and none is still being checked, or the checks would disturb the
  // first measurement.
  await app.page.waitForFunction(
    () => document.querySelector('.track-card') && !document.querySelector('.track-card.checking'),
  )
})
afterAll(async () => {
  await Promise.all([app?.end(), choosers?.end()])
  await rm(folder, { recursive: true, force: true })
})

/** From the operator's gesture to the sound of each card, in milliseconds; the middle one counts. */
async function timeToSound(): Promise<number> {
  const times = await app.page.evaluate(async (count) => {
    const times: number[] = []
    for (let at = 0; at < count; at += 1) {
      // Zero stands for no sound yet, and the hook replaces it with the time of the playing event.
      // Both times come from the clock of the page, so their difference is right without the delay
      // of the test's own calls.
      window.soundsSince = 0
      const from = performance.now()
      const gesture = new MouseEvent('dblclick', { bubbles: true })
      document.querySelector(`[data-track-id="cue ${at}"]`)!.dispatchEvent(gesture)
      while (!window.soundsSince) await new Promise((resolve) => setTimeout(resolve))
      times.push(window.soundsSince - from)
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
    return times
  }, STARTS)
  // Sorted as numbers, 15 times have their middle at 15 >> 1 = 7, the eighth value. A single slow
  // start therefore doesn't decide the result.
  return times.sort((a, b) => a - b)[times.length >> 1]!
}

test('a card starts as fast while shows are exported and imported', async () => {
  const target = join(folder, 'a.ombrix')
  await choosers.answer(target)
  const alone = await timeToSound()
  await app.click('演出导出')
  await app.click('选择位置并导出')
  await app.sees('正在打包音乐素材…')
  // Measured between the notice that packing has begun and the one that the export is complete.
  const exporting = await timeToSound()
  await app.sees('已完整导出 1 个演出')

  await dropFiles(app.page, [target])
  await app.sees('正在读取演出包…')
  // Folds the progress away while the import goes on, before the cues are started again.
  await app.page.getByLabel('收起进度，任务继续进行').click()
  const importing = await timeToSound()
  const figures = [exporting, importing].map((time) => (time / alone).toFixed(2))
  console.log(
    `${figures.join(' and ')} times as long to the sound while exporting and importing, at most ${AT_MOST}`,
  )
  // The worse of the two counts. With 50 ms alone, 55 while exporting and 58 while importing, the
  // ratios are 1.10 and 1.16, and 1.16 passes.
  expect(Math.max(exporting, importing) / alone).toBeLessThanOrEqual(AT_MOST)
})
