import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DesktopBridge } from '../../src/shared/bridge/table'
import type { SyncFrame, SyncFrameEnvelope } from '../../src/shared/sync/frames'
import type { SyncStart, SyncStatus } from '../../src/shared/sync/records'
import { PlayerApp } from '../harness/player-app'

// The port of a host is fixed, so all that two players do together stands in this file.

interface SyncPage {
  ombrixProSync: DesktopBridge['ombrixProSync']
  frames: SyncFrameEnvelope[]
}

const FINGERPRINT = 'ab'.repeat(32)
const show = { fingerprint: FINGERPRINT, name: 'Show', sourceId: 'show-1' }

const start = ({ page }: PlayerApp, request: SyncStart): Promise<SyncStatus> =>
  page.evaluate((asked) => (globalThis as unknown as SyncPage).ombrixProSync.start(asked), request)
const statusOf = ({ page }: PlayerApp): Promise<SyncStatus> =>
  page.evaluate(() => (globalThis as unknown as SyncPage).ombrixProSync.status())

let folder: string
let host: PlayerApp
let follower: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'sleep-'))
  // Tells the player that its computer goes to sleep as soon as the file is there.
  const announcer = `#!/bin/sh\nuntil [ -e "${folder}/sleeps" ]; do sleep 0.1; done\necho "PrepareForSleep (true,)"\nexec sleep 60\n`
  await writeFile(join(folder, 'gdbus'), announcer)
  await chmod(join(folder, 'gdbus'), 0o755)
  const PATH = `${folder}${delimiter}${process.env.PATH}`
  ;[host, follower] = await Promise.all([PlayerApp.open(), PlayerApp.open({ environment: { PATH } })])
})
afterAll(async () => {
  await Promise.all([host?.end(), follower?.end()])
  await rm(folder, { recursive: true, force: true })
})

async function pair(): Promise<void> {
  const { code } = await start(host, { role: 'host', ...show })
  await start(follower, { role: 'follower', ...show, host: '127.0.0.1', code })
  await expect
    .poll(() => statusOf(follower))
    .toMatchObject({ connected: true, latencyMs: expect.any(Number) })
}

test('two players pair, and what one page says reaches the other', async () => {
  await pair()
  await follower.page.evaluate(() => {
    const page = globalThis as unknown as SyncPage
    page.frames = []
    page.ombrixProSync.onFrame((frame) => page.frames.push(frame))
  })
  const frame: SyncFrame = { version: 1, fingerprint: FINGERPRINT, seekRevision: 3, runs: [] }
  await expect
    .poll(async () => {
      await host.page.evaluate(
        (sent) => (globalThis as unknown as SyncPage).ombrixProSync.publish(sent),
        frame,
      )
      return follower.page.evaluate(() =>
        (globalThis as unknown as SyncPage).frames.map(({ frame }) => frame),
      )
    })
    .toContainEqual(frame)
})

test('a host whose page goes lets its followers go', async () => {
  await host.page.reload()
  await expect.poll(() => statusOf(follower)).toMatchObject({ connected: false, error: /连接已断开/ })
  expect(await statusOf(host)).toMatchObject({ role: 'off' })
})

test('a computer that falls asleep leaves the session', async () => {
  await pair()
  await writeFile(join(folder, 'sleeps'), '')
  await expect.poll(() => statusOf(follower)).toMatchObject({ role: 'off' })
  await expect.poll(() => statusOf(host)).toMatchObject({ role: 'host', connected: false })
})
