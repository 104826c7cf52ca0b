import { expect, test } from 'vitest'
import { frameOf, openComputer } from './testing/computer'

test('a follower that types the address and the code gets what the host’s page says', async () => {
  const [one, two] = await Promise.all([openComputer(), openComputer()])
  const host = await one.host()
  await two.follow(host)
  await expect
    .poll(() => two.sync.status())
    .toMatchObject({ connected: true, authenticated: true, error: '' })
  expect(one.sync.status().peers).toMatchObject([{ name: two.sync.discovery.name }])

  await expect.poll(() => two.sync.status().latencyMs).not.toBeNull()
  expect(one.sync.publish(frameOf({ seekRevision: 7 }))).toBe(true)
  await expect.poll(() => two.frames).toHaveLength(1)
  expect(two.frames[0]).toMatchObject({ frame: { seekRevision: 7 }, project: { sourceId: 'show-1' } })
})
