import { expect, test } from 'vitest'
import { createTestEnv } from '../testing/env'
import { afterProjectPaint } from './after-paint'
import { createMediaCollectionScheduler } from './media-collection-scheduler'

test('housekeeping runs once a minute, and a second after it was asked for', async () => {
  const env = createTestEnv()
  const runs: number[] = []
  const begin = env.now()
  const scheduler = createMediaCollectionScheduler(env, async () => {
    runs.push((env.now() - begin) / 1000)
    if (runs.length === 2) scheduler.request()
    throw new Error('refused')
  })
  await env.advance(60)
  scheduler.request()
  await env.advance(0.5)
  scheduler.request()
  await env.advance(70)
  expect(runs).toEqual([60, 61, 62, 122])
  scheduler.dispose()
  await env.advance(100)
  expect(runs).toHaveLength(4)
})

test.each([
  ['a frame', (_env: ReturnType<typeof createTestEnv>) => {}, 17],
  ['nothing in a hidden window', (env) => env.show(false), 1],
  ['80 ms where no frame comes', (env) => (env.frame = () => () => {}), 80],
])('what follows a painting waits for %s', async (_name, prepare, limit) => {
  const env = createTestEnv()
  prepare(env)
  let painted = false
  void afterProjectPaint(env).then(() => {
    painted = true
  })
  await env.clock.settle()
  if (limit > 1) expect(painted).toBe(false)
  await env.advance(limit / 1000)
  expect(painted).toBe(true)
})
