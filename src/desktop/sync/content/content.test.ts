import { randomBytes } from 'node:crypto'
import { readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { SyncSettingsFrame } from '#shared/sync/frames'
import { layCable } from '../../../../tests/harness/cable'
import { type Computer, fingerprintOf, frameOf, openComputer } from '../testing/computer'
import { snapshotOf, storeFile } from '../testing/show'

const contentOf = ({ sync }: Computer) => sync.status().content
const partsOf = ({ store }: Computer) => readdir(join(store.folder, '.sync-parts')).catch(() => [])

/** The page makes its mirror of what has come. */
async function applyMirror(follower: Computer, nth = 1): Promise<void> {
  await expect.poll(() => follower.contents).toHaveLength(nth)
  const { revision, fingerprint } = follower.contents.at(-1)!.manifest
  follower.sync.contentApplied({ revision, fingerprint })
}

const settingsOf = (ids: readonly string[], contentRevision: number): SyncSettingsFrame => ({
  version: 1,
  fingerprint: fingerprintOf(...ids),
  contentRevision,
  seekRevision: 0,
  runs: [],
  settingsChunk: { revision: 1, part: 0, total: 1, data: '{}' },
})

/** The follower's page takes over what the host's page says of the show that both have now. */
async function takeSettings(host: Computer, follower: Computer, ids: readonly string[]): Promise<void> {
  const settings = settingsOf(ids, host.sync.status().contentRevision)
  await expect.poll(() => host.sync.publish(settings) && follower.frames.length).toBeGreaterThan(0)
  follower.sync.acknowledgeSettings(1)
  await expect.poll(() => host.sync.status().versions[0]?.settingsRevision).toBe(1)
}

async function hostWith(...files: Buffer[]) {
  const [host, follower] = await Promise.all([openComputer(), openComputer()])
  const ids: string[] = []
  for (const bytes of files) ids.push(await storeFile(host.store, bytes))
  const invitation = await host.host({ fingerprint: fingerprintOf(...ids) })
  return { host, follower, ids, invitation }
}

test('a follower without the music accepts once, and then has each byte of it, also of what is added', async () => {
  const large = randomBytes(48 * 1024 * 2 + 1)
  const { host, follower, ids, invitation } = await hostWith(large, randomBytes(10))
  await follower.follow(invitation)
  await expect.poll(() => host.sync.status().peers).toHaveLength(1)
  // It came before the host knew what its show consists of.
  await host.sync.setContent(snapshotOf(ids))
  await expect.poll(() => contentOf(follower)).toMatchObject({ state: 'offered', trackCount: 2 })
  expect(follower.sync.status()).toMatchObject({ connected: false, authenticated: true })
  // Settings count as sent only when somebody can take them.
  expect(host.sync.publish(settingsOf(ids, 1))).toBe(false)

  await follower.sync.acceptContent()
  expect(contentOf(follower)).toMatchObject({ state: 'applying', receivedBytes: large.length + 10 })
  await applyMirror(follower)
  expect(follower.sync.status()).toMatchObject({ connected: true, contentRevision: 1 })
  const arrived = await readFile(follower.store.resolve(ids[0])!.path)
  expect(arrived.equals(large)).toBe(true)
  expect(await partsOf(follower)).toEqual([])

  await takeSettings(host, follower, ids)
  const frame = frameOf({ fingerprint: fingerprintOf(...ids), contentRevision: 1 })
  await expect.poll(() => host.sync.publish(frame) && follower.frames.length).toBeGreaterThan(1)

  const added = await storeFile(host.store, randomBytes(20))
  await host.sync.setContent(snapshotOf([...ids, added]))
  // Until it has arrived, the follower goes on with what it has.
  const heard = follower.frames.length
  await expect.poll(() => host.sync.publish(frame) && follower.frames.length).toBeGreaterThan(heard)
  await applyMirror(follower, 2)
  const [, second] = follower.contents
  expect(second!.assets.filter((asset) => 'url' in asset)).toMatchObject([{ id: added }])
  const there = { contentRevision: 2, followers: 1, settingsRevision: 0 }
  await expect.poll(() => host.sync.status().versions).toEqual([there])
})

test('a follower with the same music goes on when the host has described its show, and through a change of its settings', async () => {
  const { host, follower, ids, invitation } = await hostWith(randomBytes(10))
  await follower.follow(invitation, { fingerprint: fingerprintOf(...ids) })
  await expect.poll(() => follower.sync.status().connected).toBe(true)
  await host.sync.setContent(snapshotOf(ids))
  await host.sync.setContent(snapshotOf(ids, 'Another name'))
  const frame = frameOf({ fingerprint: fingerprintOf(...ids), contentRevision: 1 })
  await expect.poll(() => host.sync.publish(frame) && follower.frames.length).toBeGreaterThan(0)
  expect(contentOf(follower)).toBeNull()
})

test('no news of the next version reaches the host’s page before the answer, or it would speak of neither', async () => {
  const { host, ids } = await hostWith(randomBytes(10))
  expect(await host.sync.setContent(snapshotOf(ids))).toMatchObject({ contentRevision: 1 })
  expect(host.statuses.map(({ contentRevision }) => contentRevision)).not.toContain(1)
})

test('a follower whose music the host’s show comes to have gets later changes by itself', async () => {
  const { host, follower, ids, invitation } = await hostWith(randomBytes(10), randomBytes(11))
  await host.sync.setContent(snapshotOf(ids))
  await follower.follow(invitation, { fingerprint: fingerprintOf(ids[0]!) })
  await expect.poll(() => contentOf(follower)).toMatchObject({ state: 'offered' })
  await host.sync.setContent(snapshotOf([ids[0]!]))
  await expect.poll(() => follower.sync.status().connected).toBe(true)
  await takeSettings(host, follower, [ids[0]!])
  await host.sync.setContent(snapshotOf(ids))
  await applyMirror(follower)
  await expect.poll(() => follower.sync.status().connected).toBe(true)
})

test('the host opens another show and comes back: its follower pauses and goes on without a transfer', async () => {
  const { host, follower, ids, invitation } = await hostWith(randomBytes(10))
  const other = await storeFile(host.store, randomBytes(11))
  await host.sync.setContent(snapshotOf(ids))
  await follower.follow(invitation, { fingerprint: fingerprintOf(...ids) })
  await expect.poll(() => follower.sync.status().connected).toBe(true)

  await host.sync.setContent({ version: 1, selectionOnly: true, sourceId: 'show-2', name: 'Other' })
  await host.sync.setContent(snapshotOf([other], 'Other', 'show-2'))
  const binding = { state: 'suspended', hostProjectName: 'Other', projectName: 'Show' }
  await expect.poll(() => follower.sync.status()).toMatchObject({ connected: false, projectBinding: binding })
  expect(host.sync.status().peersPaused).toBe(1)
  // It says nothing of what it plays, but it is there.
  for (let second = 0; second < 4; second += 1) {
    const news = follower.statuses.length
    follower.clock.advance(1000)
    await expect.poll(() => follower.statuses.length).toBeGreaterThan(news)
    expect(follower.sync.status().hostSilent).toBe(false)
  }

  await host.sync.setContent(snapshotOf(ids))
  await expect
    .poll(() => follower.sync.status())
    .toMatchObject({
      connected: true,
      projectBinding: { state: 'following', revision: 3 },
    })
  expect(host.sync.status().peersPaused).toBe(0)
  expect([contentOf(follower), follower.contents]).toEqual([null, []])
})

test('a host that only looks at another show leads on at once, also when music was just on its way', async () => {
  const { host, follower, ids, invitation } = await hostWith(randomBytes(10))
  const [other, large] = [await storeFile(host.store, randomBytes(11)), randomBytes(3 * 1024 * 1024)]
  await host.sync.setContent(snapshotOf(ids))
  await follower.follow(invitation, { fingerprint: fingerprintOf(...ids) })
  await expect.poll(() => follower.sync.status().connected).toBe(true)
  await host.sync.setContent(snapshotOf([...ids, await storeFile(host.store, large)]))
  await expect.poll(() => partsOf(follower)).toHaveLength(1)
  for (let look = 0; look < 2; look += 1) {
    await host.sync.setContent(snapshotOf([other], 'Other', 'show-2'))
    await expect.poll(() => partsOf(follower)).toEqual([])
    const back = host.clock.steady()
    await host.sync.setContent(snapshotOf(ids))
    expect(host.clock.steady() - back).toBeLessThan(1000)
  }
  await expect.poll(() => follower.sync.status().connected).toBe(true)
})

test('a host leads nobody who lacks its new music, and that one’s operator has his keys until it is there', async () => {
  const { host, follower, ids, invitation } = await hostWith(randomBytes(10))
  await host.sync.setContent(snapshotOf(ids))
  await follower.follow(invitation, { fingerprint: fingerprintOf(...ids) })
  await expect.poll(() => follower.sync.status().connected).toBe(true)
  await host.sync.setContent(snapshotOf([...ids, await storeFile(host.store, randomBytes(11))]))
  await expect.poll(() => contentOf(follower)?.state).toBe('applying')
  expect(host.sync.status().peersWithoutMusic).toBe(1)
  await expect
    .poll(() => {
      follower.clock.advance(500)
      return follower.sync.status()
    })
    .toMatchObject({ authenticated: true, hostSilent: true })
  await applyMirror(follower)
  expect(follower.sync.status()).toMatchObject({ connected: true, hostSilent: false })
  await expect.poll(() => host.sync.status().peersWithoutMusic).toBe(0)
})

test('a follower that opens a new song while its cable is out follows on, though the host has taken that away', async () => {
  const { host, follower, ids, invitation } = await hostWith(randomBytes(10))
  const cable = await layCable(host.sync.port)
  onTestFinished(() => cable.end())
  await host.sync.setContent(snapshotOf(ids))
  await follower.follow({ ...invitation, address: cable.address }, { fingerprint: fingerprintOf(...ids) })
  await expect.poll(() => follower.sync.status().connected).toBe(true)
  await host.sync.setContent(snapshotOf([...ids, await storeFile(host.store, randomBytes(11))]))
  await expect.poll(() => follower.contents).toHaveLength(1)
  cable.pull()
  await applyMirror(follower)
  const isGone = host.sync.setContent(snapshotOf(ids))
  host.clock.advance(3000)
  await isGone
  cable.plugIn()
  await applyMirror(follower, 2)
  expect(follower.sync.status()).toMatchObject({ connected: true, contentRevision: 3 })
})

test('a show that can’t be sent turns away only who lacks its music', async () => {
  const { host, follower, ids, invitation } = await hostWith(randomBytes(10))
  const matching = await openComputer()
  await Promise.all([
    follower.follow(invitation),
    matching.follow(invitation, { fingerprint: fingerprintOf(...ids) }),
  ])
  await expect.poll(() => host.sync.status().peers).toHaveLength(2)
  await writeFile(host.store.resolve(ids[0])!.path, 'damaged')
  await expect(host.sync.setContent(snapshotOf(ids))).rejects.toThrow('同步素材内容校验失败')
  await expect.poll(() => follower.sync.status()).toMatchObject({ authenticated: false, error: /数量不匹配/ })
  expect(matching.sync.status().connected).toBe(true)
  await rm(host.store.resolve(ids[0])!.path)
  await expect(host.sync.setContent(snapshotOf(ids))).rejects.toThrow('同步素材不存在')
})

test('files that have gone are named, and a follower that lacks the music waits for the show without them', async () => {
  const { host, follower, ids, invitation } = await hostWith(...[10, 11, 12].map((size) => randomBytes(size)))
  const [first, ...lost] = ids
  await follower.follow(invitation)
  await expect.poll(() => host.sync.status().peers).toHaveLength(1)
  for (const id of lost) await rm(host.store.resolve(id)!.path)
  const { lostFiles } = await host.sync.setContent(snapshotOf(ids))
  expect([...lostFiles].sort()).toEqual([...lost].sort())
  expect(await host.sync.setContent(snapshotOf([first!]))).toMatchObject({ lostFiles: [] })
  await expect.poll(() => contentOf(follower)).toMatchObject({ state: 'offered', trackCount: 1 })
})

test('whatever ends a transfer leaves no part of a file, and the next one fetches only the rest', async () => {
  const [first, second] = [randomBytes(10), randomBytes(3 * 1024 * 1024)]
  const { host, follower, ids, invitation } = await hostWith(first, second)
  await host.sync.setContent(snapshotOf(ids))
  const isHalfway = () => expect.poll(() => partsOf(follower)).toHaveLength(1)
  await follower.follow(invitation)
  await expect.poll(() => contentOf(follower)?.state).toBe('offered')

  void follower.sync.acceptContent()
  await isHalfway()
  follower.sync.interruptContent()
  await expect.poll(() => partsOf(follower)).toEqual([])
  expect(contentOf(follower)?.state).toBe('failed')

  // The host is asked again, and then it goes away itself.
  await follower.sync.acceptContent()
  await isHalfway()
  const pinned = [...follower.media.pinnedIds()]
  expect(pinned.sort()).toEqual([...ids].sort())
  await host.sync.stop()
  await expect.poll(() => partsOf(follower)).toEqual([])
  expect([...follower.media.pinnedIds()]).toEqual([])
  expect([...host.media.pinnedIds()]).toEqual([])
  const small = ids[0]!
  const stored = Object.keys(follower.store.files)
  expect(stored.every((id) => id === small)).toBe(true)
})
