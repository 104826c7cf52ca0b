import { expect, test } from 'vitest'
import { ProjectResourceQueue } from './project-resource-queue'

const settled = () => new Promise((resolve) => setImmediate(resolve))

/** A queue whose checks end when the test says so; the log says what began, with "~" for the background. */
function setUp(ids: string) {
  const log: string[] = []
  const ends = new Map<string, (answer?: boolean) => void>()
  const queue = new ProjectResourceQueue(ids, {
    check(id, background) {
      log.push(background ? `~${id}` : id)
      return new Promise((resolve) => ends.set(id, resolve))
    },
    promote: (id) => log.push(`${id}!`),
  })
  return {
    queue,
    async log() {
      await settled()
      return log.splice(0).join(' ')
    },
    end(id: string, answer?: boolean) {
      ends.get(id)!(answer)
    },
  }
}

test('cards on screen are checked first, two at a time, then the rest of the show', async () => {
  const { queue, log, end } = setUp('abcdexyz')
  expect(await log()).toBe('')
  queue.setScope([...'aabcde'], [...'dbx'])
  expect(await log()).toBe('~d ~b')
  end('d')
  expect(await log()).toBe('~a')
  end('b')
  end('a')
  expect(await log()).toBe('~c ~e')
  expect([...'adx'].map((id) => queue.has(id))).toEqual([false, false, true])
})

test('a card that somebody waits for never waits behind others', async () => {
  const { queue, log, end } = setUp('abcdxyz')
  queue.setScope([...'abcd'])
  await log()
  const done: string[] = []
  for (const id of 'xyza') void queue.ensure([id]).then(() => done.push(id))
  expect(await log()).toBe('a! x y')
  end('x')
  expect(await log()).toBe('')
  end('a')
  expect(await log()).toBe('z')
  expect(done).toEqual(['x', 'a'])
})

test('a check that was put off waits for a quiet moment', async () => {
  const { queue, log, end } = setUp('ab')
  queue.setScope([...'ab'])
  await log()
  end('a', false)
  expect(await log()).toBe('')
  queue.resumeBackground()
  expect(await log()).toBe('~a')
  // For this one the moment came while its check was still running.
  end('b', false)
  expect(await log()).toBe('~b')
})

test('while it is paused nothing begins; when it ends, nobody is left waiting', async () => {
  const { queue, log } = setUp('abc')
  queue.setPaused(true)
  queue.setScope([...'ab'])
  const waiting = queue.ensure(['c'])
  expect(await log()).toBe('')
  queue.setPaused(false)
  expect(await log()).toBe('c ~a')
  queue.dispose()
  await waiting
  expect(queue.has('c')).toBe(true)
})
