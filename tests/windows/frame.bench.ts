import { once } from 'node:events'
import { createReadStream } from 'node:fs'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { browserFlags } from '../../src/desktop/host/chromium/browser/browser-flags'
import { findProgram } from '../../src/desktop/system/find-program.mjs'
import { SESSION_HEADER } from '../../src/desktop/web/headers'
import { type LocalServer, startLocalServer } from '../../src/desktop/web/local-server'
import { buildFolder } from '../../tools/places.mjs'
import { compare } from '../harness/bench'
import { lookOn } from '../harness/onlooker'
import { PlayerApp } from '../harness/player-app'
import { start, until } from '../harness/processes'
import { openScreen } from '../harness/screen'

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
  const screen = await openScreen()
  const profile = await mkdtemp(join(tmpdir(), 'empty-'))
  const flags = browserFlags({
    profile,
    address: 'data:text/html,<title>empty</title>.',
    width: 1440,
    height: 900,
    asRoot: process.getuid?.() === 0,
    testPort: true,
    scheme: 'light',
  })
  const started = Date.now()
  const browser = start(findProgram('browser')!, flags, {
    env: { ...process.env, DISPLAY: screen.display },
    stdio: ['ignore', 'pipe', 'pipe', 'pipe', 'pipe'],
  })
  try {
    const port = async () =>
      Number.parseInt(await readFile(join(profile, 'DevToolsActivePort'), 'utf8').catch(() => ''), 10)
    await until('the browser', port)
    const connection = await lookOn(`http://127.0.0.1:${await port()}`)
    return (await firstFrame(connection.contexts()[0]!.pages()[0]!)) - started
  } finally {
    await browser.stop('SIGKILL')
    await screen.end()
    await rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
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
