import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AudioTrack, Project } from '../../src/shared/show/records'
import { SYNC_PORT } from '../../src/shared/sync/records'
import { type Cable, layCable } from '../harness/cable'
import { musicCard, StoredMusic, writeLibrary, writePreferences } from '../harness/library'
import { noise } from '../harness/noise'
import { PlayerApp } from '../harness/player-app'
import { openSoundServer, RATE, type SoundServer } from '../harness/sound'

const PIECE = 2048
const FARTHEST_MS = 400
const HOLE_MS = 20

const loudness = (samples: Float32Array) => Math.hypot(...samples)

/** Milliseconds by which the second sound is behind the first; null where one is silent, or where they differ. */
function behind(first: Float32Array, second: Float32Array, seconds: number): number | null {
  const from = Math.round(seconds * RATE)
  const piece = second.subarray(from, from + PIECE)
  const reach = (FARTHEST_MS / 1000) * RATE
  let best = { shift: 0, match: 0 }
  for (let shift = -reach; shift <= reach; shift++) {
    let match = 0
    for (let at = 0; at < PIECE; at++) match += piece[at]! * (first[from + shift + at] ?? 0)
    if (match > best.match) best = { shift, match }
  }
  const found = first.subarray(from + best.shift, from + best.shift + PIECE)
  const isSame = best.match > 0.9 * loudness(piece) * loudness(found)
  return isSame && best.match > 0 ? (-1000 * best.shift) / RATE : null
}

/** Two players with the same music under other names, on two outputs of one clock. */
export function playAlong(): void {
  let sound: SoundServer
  let host: PlayerApp
  let follower: PlayerApp
  let cable: Cable
  beforeAll(async () => {
    sound = await openSoundServer({ oneClock: true })
    const { HOME: _, ...environment } = sound.environment
    const open = (PULSE_SINK: string) => PlayerApp.prepare({ environment: { ...environment, PULSE_SINK } })
    ;[host, follower] = await Promise.all([open('main'), open('monitor')])
    const both = { song: noise(50, false), loop: noise(2, false) }
    await prepare(host, 'host', { ...both, extra: noise(20, false) })
    await prepare(follower, 'follower', both)
    await Promise.all([host.open(), follower.open()])
    cable = await layCable(SYNC_PORT)
    await host.page.getByRole('button', { name: '多机同步' }).first().click()
    await host.click('开启同步主机')
    await host.sees('本机正在控制同步')
  })
  afterAll(async () => {
    cable?.end()
    await Promise.all([host?.end(), follower?.end()])
    await sound?.end()
  })

  async function prepare(app: PlayerApp, owner: string, files: Record<string, Buffer>): Promise<void> {
    const music = new StoredMusic(app.folder)
    const tracks: AudioTrack[] = []
    for (const [name, file] of Object.entries(files)) {
      const duration = (file.length - 44) / RATE / 4
      const mediaId = await music.add(name, file)
      const fields = {
        title: `${owner} ${name}`,
        slot: tracks.length,
        duration,
        mediaId,
        loop: name === 'loop',
      }
      tracks.push(musicCard(`${owner}-${name}`, fields))
    }
    const categories = [{ id: 'category', name: 'All', color: '#11a99a' }]
    const show = (id: string, cards: readonly AudioTrack[]): Project => ({
      id,
      name: id,
      categories,
      tracks: cards,
    })
    const extra = tracks.splice(2).map((card) => ({ ...card, id: 'extra' }))
    const others = extra.length > 0 ? [show('second show', extra)] : []
    await writeLibrary(app.folder, [show(`${owner} show`, tracks), ...others])
    await music.writeIndex()
    await writePreferences(app.folder, { doubleClickPlay: true })
  }

  /** As the operator of the second computer does it. */
  async function pair(): Promise<void> {
    const { page } = follower
    const code = await host.page.locator('.sync-own-code strong').textContent()
    await page.getByRole('button', { name: /多机/ }).first().click()
    await page.getByRole('button', { name: '跟随主机 选择主机并配对' }).click()
    await page.getByLabel('手动输入主机地址').check()
    await page.getByLabel('主机地址', { exact: true }).fill(cable.address)
    await page.getByLabel('配对码').fill(code!)
    await follower.click('启用跟随')
  }

  /** Where the follower is beside the host, at the ends of the last seconds of so many. */
  async function listen(seconds: number, act: () => Promise<unknown> = async () => {}) {
    const recording = sound.recordBoth(seconds)
    await act()
    const { main, monitor } = await recording
    return [1.5, 1, 0.5].map((before) => behind(main, monitor, seconds - before))
  }

  test('a card that the host fires is heard on the follower at the same place', async () => {
    await pair()
    await follower.sees('跟随演出')
    await sleep(1000)
    await Promise.all([host.press('Escape'), follower.press('Escape')])
    const apart: number[] = []
    for (let start = 0; start < 5; start++) {
      await host.press('Escape')
      await host.fire('host-song')
      const [first, second, third] = await listen(4)
      expect(first).not.toBeNull()
      // Nothing is moved once both play; a busy machine leaves a hole in one of them now and then.
      expect(Math.abs(third! - first!)).toBeLessThan(HOLE_MS)
      apart.push(Math.abs(second ?? Number.POSITIVE_INFINITY))
    }
    apart.sort((a, b) => a - b)
    console.log(`the follower is ${apart.map((ms) => ms.toFixed(0)).join(', ')} ms from the host`)
    expect(apart[2]).toBeLessThan(40)
    expect(apart[4]).toBeLessThan(150)
  })

  test('a loop goes on together, and a pause is one', async () => {
    await listen(3, () => host.fire('host-loop'))
    const [first, , third] = await listen(7)
    expect(first).not.toBeNull()
    expect(Math.abs(third! - first!)).toBeLessThan(HOLE_MS)
    await host.press('Space')
    await sleep(1000)
    expect(await listen(2)).toEqual([null, null, null])
    await host.press('Space')
    expect(await listen(4)).not.toContain(null)
  })

  test('when the cable is pulled the music goes on, and the follower’s own keys work until it is back', async () => {
    await host.fire('host-song')
    await sleep(1500)
    cable.pull()
    expect(await listen(3)).not.toContain(null)
    await follower.sees('主机无响应')
    cable.plugIn()
    await follower.sees('多机跟随中')
    await host.press('Space')
    await sleep(700)
    expect(await listen(2)).toEqual([null, null, null])

    await host.press('Space')
    await sleep(1500)
    cable.pull()
    await follower.sees('主机无响应')
    await follower.press('Space')
    await follower.sees('已由本机接管')
    cable.plugIn()
    await sleep(700)
    expect(await listen(2)).toEqual([null, null, null])
  })

  test('a show that the follower lacks arrives as a show of its own, and plays', {
    timeout: 120_000,
  }, async () => {
    // Music is checked while nothing plays.
    await host.press('Escape')
    await host.page.getByText('second show').first().click()
    await follower.page.getByRole('button', { name: '未连接主机' }).first().click()
    await follower.click('退出跟随，继续本机播放')
    await follower.press('Escape')
    await host.page.getByRole('button', { name: /多机/ }).first().click()
    await pair()
    await follower.click('接收演出并启用跟随')
    await follower.sees('演出镜像已就绪')
    await Promise.all([host.press('Escape'), follower.press('Escape')])
    await follower.sees('host extra')
    await sleep(1000)
    expect(await listen(5, () => host.fire('extra'))).not.toContain(null)
  })
}
