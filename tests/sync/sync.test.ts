import { createHash, randomBytes } from 'node:crypto'
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { snapshotOf } from '../../src/desktop/sync/testing/show'
import type { DesktopBridge } from '../../src/shared/bridge/table'
import type { SyncReceivedContent } from '../../src/shared/sync/content'
import type { SyncFrame, SyncFrameEnvelope } from '../../src/shared/sync/frames'
import type { SyncStart, SyncStatus } from '../../src/shared/sync/records'
import { PlayerApp } from '../harness/player-app'
import { playAlong } from './playing-along'

// The port of a host is fixed, so all that two players do together stands in this file.

interface SyncPage {
  ombrixProSync: DesktopBridge['ombrixProSync']
  frames: SyncFrameEnvelope[]
  assets: SyncReceivedContent['assets']
}

const FINGERPRINT = 'ab'.repeat(32)
const show = { fingerprint: FINGERPRINT, name: 'Show', sourceId: 'show-1' }

const songs = [1000, 24 * 1024 ** 2].map((size) => {
  const bytes = randomBytes(size)
  return { id: createHash('sha256').update(bytes).digest('hex'), bytes }
})

const start = ({ page }: PlayerApp, request: SyncStart): Promise<SyncStatus> =>
  page.evaluate((asked) => (globalThis as unknown as SyncPage).ombrixProSync.start(asked), request)
const statusOf = ({ page }: PlayerApp): Promise<SyncStatus> =>
  page.evaluate(() => (globalThis as unknown as SyncPage).ombrixProSync.status())

describe('a second player follows the show', playAlong)

describe('two pages talk to each other', () => {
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
    ;[host, follower] = await Promise.all([PlayerApp.prepare(), PlayerApp.prepare({ environment: { PATH } })])
    await mkdir(join(host.folder, 'media'))
    for (const { id, bytes } of songs) await writeFile(join(host.folder, 'media', `${id}.mp3`), bytes)
    await Promise.all([host.open(), follower.open()])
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
    await expect.poll(() => statusOf(follower)).toMatchObject({ connected: false, error: /主机已结束同步/ })
    expect(await statusOf(host)).toMatchObject({ role: 'off' })
  })

  test('a follower that dies while it receives a show starts again without litter, and fetches only the rest', async () => {
    const snapshot = snapshotOf(songs.map(({ id }) => id))
    const parts = join(follower.folder, 'media', '.sync-parts')
    const receive = async () => {
      const { code } = await start(host, { role: 'host', ...show, fingerprint: snapshot.fingerprint })
      await host.page.evaluate(
        (content) => (globalThis as unknown as SyncPage).ombrixProSync.setContent(content),
        snapshot,
      )
      await start(follower, { role: 'follower', ...show, host: '127.0.0.1', code })
      await expect.poll(async () => (await statusOf(follower)).content?.state).toBe('offered')
      await follower.page.evaluate(() => {
        const page = globalThis as unknown as SyncPage
        page.ombrixProSync.onContent(({ assets }) => {
          page.assets = assets
        })
        void page.ombrixProSync.acceptContent()
      })
    }
    await receive()
    await expect
      .poll(async () => (await statusOf(follower)).content?.receivedBytes)
      .toBeGreaterThan(1024 ** 2)
    await follower.kill()
    expect(await readdir(parts)).toHaveLength(1)
    await follower.open()
    expect(await readdir(parts)).toEqual([])

    await receive()
    const assets = () => follower.page.evaluate(() => (globalThis as unknown as SyncPage).assets ?? [])
    await expect.poll(assets).toHaveLength(2)
    const small = songs[0]!.id
    const received = (await assets()).filter((asset) => 'url' in asset).map(({ id }) => id)
    // The files come in the order of their names, so the small one may have been there or not.
    expect(received).toEqual(snapshot.tracks[0]!.mediaId === small ? [songs[1]!.id] : [songs[1]!.id, small])
    for (const { id, bytes } of songs) {
      const arrived = await readFile(join(follower.folder, 'media', `${id}.mp3`))
      expect(arrived.equals(bytes)).toBe(true)
    }
  })

  test('a computer that falls asleep leaves its host, and says so later', async () => {
    await pair()
    await writeFile(join(folder, 'sleeps'), '')
    await expect.poll(() => statusOf(follower)).toMatchObject({ authenticated: false, error: /休眠/ })
    await expect.poll(() => statusOf(host)).toMatchObject({ role: 'host', connected: false })
  })
})
