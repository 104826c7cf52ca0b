import { randomBytes } from 'node:crypto'
import { expect, vi } from 'vitest'
import { systemClock } from '../../src/desktop/sync/clock'
import { BYTES_A_SECOND } from '../../src/desktop/sync/content/pace'
import { type Computer, fingerprintOf, openComputer } from '../../src/desktop/sync/testing/computer'
import { snapshotOf, storeFile } from '../../src/desktop/sync/testing/show'
import { compare } from '../harness/bench'

vi.setConfig({ testTimeout: 120_000 })

const SONG_BYTES = 8 * 1024 ** 2

/** From the moment when the followers agree to that when the last of them has everything. */
async function transfer(followers: number, songs: number): Promise<number> {
  const host = await openComputer({ clock: systemClock })
  const ids: string[] = []
  for (let at = 0; at < songs; at += 1) ids.push(await storeFile(host.store, randomBytes(SONG_BYTES)))
  const invitation = await host.host({ fingerprint: fingerprintOf(...ids) })
  await host.sync.setContent(snapshotOf(ids))
  const all: Computer[] = []
  for (let at = 0; at < followers; at += 1) {
    const follower = await openComputer({ clock: systemClock })
    await follower.follow(invitation)
    await expect.poll(() => follower.sync.status().content?.state).toBe('offered')
    all.push(follower)
  }
  const began = performance.now()
  await Promise.all(all.map(({ sync }) => sync.acceptContent()))
  const ended = performance.now()
  expect(all.map(({ contents }) => contents.length)).toEqual(all.map(() => 1))
  return ended - began
}

for (const [followers, songs] of [
  [1, 3],
  [3, 1],
] as const) {
  compare({
    name: `sends its music to ${followers === 1 ? 'one follower' : `${followers} followers`} as fast as a host may`,
    atMost: 1.1,
    rounds: 3,
    warmUp: false,
    ours: () => transfer(followers, songs),
    yardstick: () => (followers * songs * SONG_BYTES * 1000) / BYTES_A_SECOND,
  })
}
