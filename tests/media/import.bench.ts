/*
 * Imports 300 songs into the real player and watches how long its page is kept busy, then starts
 * it again and counts what is decoded. Starts of FFmpeg are noted in a file by a script loaded
 * into the player's process, so the count carries over from one start to the next. The second test
 * needs the songs that the first has imported.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dropFiles } from '../harness/files'
import { PlayerApp } from '../harness/player-app'
import { makeSongs } from '../harness/songs'

const SONGS = 300
const LONGEST_TASK_MS = 50

declare global {
  interface Window {
    longTasks: number[]
    decodes: number
  }
}

let folder: string
let songs: string
let starts: string
let app: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'import-'))
  songs = join(folder, 'songs')
  starts = join(folder, 'starts')
  const counter = join(folder, 'counter.cjs')
  // Both files must exist before the player starts: Node fails on a missing `--require`, and
  // `countStarts` reads the other even if nothing was noted.
  await Promise.all([writeFile(starts, ''), writeFile(counter, countingStarts(starts))])
  await makeSongs(songs, SONGS)
  app = await PlayerApp.open({ environment: { NODE_OPTIONS: `--require ${counter}` } })
})
afterAll(async () => {
  await app?.end()
  await rm(folder, { recursive: true, force: true })
})

/** Loaded into the player's process before anything else: notes each start of FFmpeg. */
const countingStarts = (file: string) => `
  const tools = require('node:child_process')
  const { spawn } = tools
  tools.spawn = (command, ...rest) => {
    if (/ffmpeg/.test(command)) require('node:fs').appendFileSync(${JSON.stringify(file)}, '.')
    return spawn(command, ...rest)
  }
  require('node:module').syncBuiltinESMExports()
`

/**
 * Each start adds one dot, so the length is the count.
 */
const countStarts = async () => (await readFile(starts, 'utf8')).length

test(`the page keeps answering while ${SONGS} songs are imported`, async () => {
  await app.page.locator('[data-startup-splash]').waitFor({ state: 'detached' })
  // Set up after the splash has gone and before the files are dropped, so long tasks of the start
  // don't count.
  await app.page.evaluate(() => {
    window.longTasks = []
    new PerformanceObserver((list) => {
      window.longTasks.push(...list.getEntries().map(({ duration }) => duration))
    }).observe({ type: 'longtask' })
  })
  await dropFiles(app.page, [songs])
  // The page tells by itself: asking it again and again would keep it busy.
  const tasks = await app.page.evaluate(async () => {
    const isImporting = () => document.querySelector('[data-audio-import-progress]') !== null
    const until = async (importing: boolean) => {
      while (isImporting() !== importing) await new Promise((resolve) => setTimeout(resolve, 500))
    }
    // The import doesn't show at once. Without waiting for its beginning, the wait for its end
    // would be over immediately.
    await until(true)
    await until(false)
    return window.longTasks
  })
  // The browser reports only tasks longer than 50 ms, so a single entry is enough to fail. With
  // none, the limit itself stands as the longest and the ratio printed is 1.00.
  const longest = Math.max(LONGEST_TASK_MS, ...tasks)
  console.log(
    `${(longest / LONGEST_TASK_MS).toFixed(2)} times ${LONGEST_TASK_MS} ms for the longest task, at most 1; ${tasks.length} were longer`,
  )
  // Shows that the counter works and that each song had its start of FFmpeg; otherwise a count of
  // zero in the next test would prove nothing.
  expect(await countStarts()).toBeGreaterThanOrEqual(SONGS)
  expect(longest).toBeLessThanOrEqual(LONGEST_TASK_MS)
})

test('after a restart nothing is decoded again', async () => {
  await app.quit()
  // Read while no player runs, so every start of FFmpeg from the reopening on is counted.
  const before = await countStarts()
  await app.open()
  // An init script takes effect with the next document, ahead of the page's own scripts, hence the
  // reload below.
  await app.page.addInitScript(() => {
    window.decodes = 0
    const { decodeAudioData } = BaseAudioContext.prototype
    BaseAudioContext.prototype.decodeAudioData = function (...data) {
      window.decodes += 1
      return decodeAudioData.apply(this, data)
    }
  })
  await app.page.reload()
  // The ninth card that is ready shows that the list is back; the long pause after it gives late
  // decoding time to show up.
  await app.page.getByText('就绪', { exact: true }).nth(8).waitFor()
  await sleep(40_000)
  // Decoding can happen in two places, as an FFmpeg process or in the page's audio context, so
  // both counts are added.
  const decodes = (await countStarts()) - before + (await app.page.evaluate(() => window.decodes))
  console.log(`${(decodes / SONGS).toFixed(2)} decodes for each restored card, at most 0`)
  expect(decodes).toBe(0)
})
