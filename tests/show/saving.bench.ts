/*
 * Measures what saving a library costs in two places. The first comparison saves 120,000 cards
 * through the real store and sets that against checking, serialising and syncing the same object
 * to a plain file in the same temporary folder. The second runs inside the page of a started
 * player and takes the longest pause of its thread while 3,000 cards are handed over. Folder,
 * store and player are made once, before both.
 */
import { mkdtemp, open, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import { SavedLibrary } from '../../src/desktop/show/saved-library'
import { StateStorage } from '../../src/desktop/storage/state-storage'
import type { PersistedState, Track } from '../../src/shared/show/records'
import { isLoadablePersistedState } from '../../src/shared/show/saved/library-check'
import { category, song } from '../../src/shared/testing/cards'
import { compare } from '../harness/bench'
import { PlayerApp } from '../harness/player-app'

/**
 * Every card differs in id, title and mediaId: index 255 gives `card-255` and a mediaId of 62
 * zeros followed by `ff`.
 */
const library = (cards: number): PersistedState => ({
  version: 1,
  projects: [
    {
      id: 'show',
      name: '晚会',
      categories: [category('a')],
      tracks: Array.from(
        { length: cards },
        (_, index): Track =>
          song(`card-${index}`, {
            title: `开场音乐 ${index}`,
            mediaId: index.toString(16).padStart(64, '0'),
          }),
      ),
    },
  ],
  activeProjectId: 'show',
  activeCategoryId: null,
  selectedId: null,
  volume: 84,
  outputDeviceId: 'default',
  uiScale: 100,
  columns: 3,
  gridRows: 3,
})

const large = library(120_000)
const megabytes = Math.round(Buffer.byteLength(JSON.stringify(large)) / 2 ** 20)

let folder: string
let saved: SavedLibrary
let app: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'saving-'))
  const log = () => {}
  const storage = new StateStorage({ platform: 'linux', log })
  saved = new SavedLibrary({ file: join(folder, 'state.json'), storage, log })
  app = await PlayerApp.open()
})
afterAll(async () => {
  await app?.end()
  await rm(folder, { recursive: true })
})

compare({
  name: `saving a library of ${megabytes} MiB, beside testing, serialising and writing it once`,
  atMost: 1.3,
  ours: () => saved.saveState(large),
  yardstick: async () => {
    if (!isLoadablePersistedState(large)) throw new Error('The library was refused')
    const text = JSON.stringify(large)
    const file = await open(join(folder, 'plain'), 'w')
    await file.writeFile(text)
    await file.sync()
    await file.close()
  },
})

/** How long the page stands still for `work`, at the longest. */
const standstill = (work: 'save' | 'stringify') =>
  app.page.evaluate(
    async ([state, work]) => {
      // The two ports keep one message going round. Each arrival is a task of its own, so work
      // that holds the thread delays the next one: gaps of 1, 1 and 40 ms give 40.
      const { port1, port2 } = new MessageChannel()
      let last = performance.now()
      let longest = 0
      port1.onmessage = () => {
        const now = performance.now()
        longest = Math.max(longest, now - last)
        last = now
        port2.postMessage(null)
      }
      port2.postMessage(null)
      await new Promise((resolve) => setTimeout(resolve, 50))
      // Gaps from the first 50 ms belong to starting up and are dropped.
      longest = 0
      if (work === 'save') await window.ombrixDesktop!.saveState(state as never)
      else JSON.stringify(state)
      // `JSON.stringify` blocks until it returns, and the delayed message is handled only
      // afterwards. Without this wait its gap would be missing from the result.
      await new Promise((resolve) => setTimeout(resolve, 10))
      port1.close()
      return longest
    },
    [library(3000), work] as const,
  )

compare({
  name: 'the page standing still while it hands 3,000 cards over, beside serialising them',
  atMost: 3,
  ours: () => standstill('save'),
  yardstick: () => standstill('stringify'),
})
