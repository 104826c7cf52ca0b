import { once } from 'node:events'
import { createReadStream } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { SESSION_HEADER } from '../../src/desktop/web/headers'
import { type LocalServer, startLocalServer } from '../../src/desktop/web/local-server'
import { buildFolder } from '../../tools/places.mjs'
import { openBareBrowser } from '../harness/bare-browser'
import { compare } from '../harness/bench'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'

const MEDIA_ID = 'a'.repeat(64)
const MEDIA_BYTES = 400 * 1024 * 1024

let folder: string
let media: string
let server: LocalServer

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'bench-'))
  media = join(folder, 'media')
  await writeFile(media, Buffer.alloc(MEDIA_BYTES, 1))
  server = await startLocalServer({
    buildFolder,
    media: {
      resolve: async () => ({ path: media, mimeType: 'audio/wav' }),
      loopSamples: async () => null,
      failed: () => {},
    },
    caption: 'system',
    log: () => {},
  })
})
afterAll(async () => {
  await server.close()
  await rm(folder, { recursive: true })
})

compare({
  name: 'from the start to the first drawn frame, beside the browser alone with an empty page',
  atMost: 1.5,
  ours: startPlayer,
  yardstick: startEmptyPage,
})

compare({
  name: 'a media file through the local server, beside reading it from disk',
  atMost: 2,
  ours: fetchElsewhere,
  yardstick: () => drain(createReadStream(media)),
})

/** Like the browser, the listener is another thread than the one that serves. */
const CLIENT = `
  const { parentPort, workerData } = require('node:worker_threads')
  const started = performance.now()
  let bytes = 0
  require('node:http').get(workerData.address, { headers: workerData.headers }, (response) => {
    response.on('data', (chunk) => { bytes += chunk.length })
    response.on('end', () => parentPort.postMessage({ bytes, ms: performance.now() - started }))
  })`

async function fetchElsewhere(): Promise<number> {
  const workerData = {
    address: `${server.origin}/media/${MEDIA_ID}`,
    headers: { [SESSION_HEADER]: server.sessionToken },
  }
  const [{ bytes, ms }] = await once(new Worker(CLIENT, { eval: true, workerData }), 'message')
  if (bytes !== MEDIA_BYTES) throw new Error(`Only ${bytes} bytes arrived`)
  return ms
}

async function drain(stream: AsyncIterable<Uint8Array>): Promise<void> {
  let bytes = 0
  for await (const chunk of stream) bytes += chunk.length
  if (bytes !== MEDIA_BYTES) throw new Error(`Only ${bytes} bytes arrived`)
}

async function startPlayer(): Promise<number> {
  const app = await PlayerApp.prepare()
  try {
    const started = Date.now()
    await app.open()
    return (await firstFrame(app.page)) - started
  } finally {
    await app.end()
  }
}

async function startEmptyPage(): Promise<number> {
  const browser = await openBareBrowser('data:text/html,<title>empty</title>.')
  try {
    return (await firstFrame(browser.page)) - browser.startedAt
  } finally {
    await browser.end()
  }
}

/** When the page was first drawn, in milliseconds since the epoch. */
async function firstFrame(page: Page): Promise<number> {
  const painted = () =>
    page.evaluate(() => {
      const [first] = performance.getEntriesByType('paint')
      return first ? performance.timeOrigin + first.startTime : 0
    })
  await until('the first frame', painted)
  return painted()
}
