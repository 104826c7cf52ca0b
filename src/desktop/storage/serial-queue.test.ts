/*
 * Checks the order of queued operations, who sees a failure, and how the two ways of waiting
 * differ.
 */
import { expect, test } from 'vitest'
import { SerialQueue } from './serial-queue'

test('each writer learns its own fate, and a failure stops nobody', async () => {
  const queue = new SerialQueue()
  const order: string[] = []
  const first = queue.run(async () => {
    // Gives the second operation a chance to overtake, which the queue must prevent.
    await Promise.resolve()
    order.push('first')
    throw new Error('disk full')
  })
  const second = queue.run(() => order.push('second'))
  expect(queue.idle).toBe(false)
  await expect(first).rejects.toThrow('disk full')
  await second
  expect(order).toEqual(['first', 'second'])
  expect(queue.idle).toBe(true)
})

test('waiting for idle includes what is added meanwhile, waiting for the end does not', async () => {
  const queue = new SerialQueue()
  let finishLater = () => {}
  const later = new Promise<void>((resolve) => {
    finishLater = resolve
  })
  let idle = false
  queue.run(() => {
    // Runs only after `drain` was called below, so `drain` holds the end of the outer operation
    // alone and resolves while `later` is pending.
    queue.run(() => later)
  })
  const whenIdle = queue.whenIdle().then(() => {
    idle = true
  })
  await queue.drain()
  await Promise.resolve()
  expect(idle).toBe(false)
  finishLater()
  await whenIdle
  expect(queue.idle).toBe(true)
})
