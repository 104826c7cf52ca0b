/*
 * Checks with real child processes how jobs are spread over them and when a process is ended. The
 * worker is a small script that answers with its own process id, so the result shows who did the
 * work; the input decides whether it answers, fails, hangs or exits.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { temporaryFolder } from '../testing/folder'
import { ForeignProcesses } from './foreign-files'

let foreign: ForeignProcesses
const log = vi.fn()
beforeEach(async () => {
  const worker = join(await temporaryFolder(), 'worker.mjs')
  await writeFile(
    worker,
    `const tell = (report) => process.send(report)
    process.on('message', ({ input }) => {
      if (input === 'hangs') return
      if (input === 'crashes') process.exit()
      if (input === 'fails') return tell({ type: 'failed', message: 'gone', code: 'ENOENT' })
      tell({ type: 'progress', done: 7 })
      tell({ type: 'done', value: process.pid })
    })`,
  )
  foreign = new ForeignProcesses({ worker, log })
})

/**
 * The cast is needed because this worker answers with a number, whatever the job's own type says.
 */
const look = (path: string, work?: Parameters<ForeignProcesses['run']>[2]) =>
  foreign.run('look', path, work) as unknown as Promise<number>
const isRunning = (id: number) => {
  try {
    // Signal 0 ends nothing; it only asks whether the process exists, and throws when it does not.
    return process.kill(id, 0)
  } catch {
    return false
  }
}

test('one job after the other finds the same process, and two at once have one each', async () => {
  const onProgress = vi.fn()
  const first = await look('a', { onProgress })
  expect(onProgress.mock.calls).toEqual([[7]])
  await expect(look('fails')).rejects.toMatchObject({ message: 'gone', code: 'ENOENT' })
  const both = await Promise.all([look('b'), look('c')])
  // The failed job gave its process back, so `b` finds it idle and `c`, asked at the same time,
  // needs a new one.
  expect(both[0]).toBe(first)
  expect(both[1]).not.toBe(first)
})

test('a folder that stops answering is given up with its process, and the next job goes on', async () => {
  const first = await look('a')
  const canceling = new AbortController()
  const hanging = look('hangs', { signal: canceling.signal })
  const started = performance.now()
  canceling.abort()
  await expect(hanging).rejects.toMatchObject({ code: 'import_canceled' })
  // Far below the 10 seconds after which an idle process ends, so it was the abort that ended it.
  expect(performance.now() - started).toBeLessThan(1000)
  // Holds at once, since `run` waits for the kill before it rejects.
  expect(isRunning(first)).toBe(false)
  await expect(look('crashes')).rejects.toThrow('读取文件的进程意外退出')
  const later = await look('b', { once: true })
  // After a `once` job the kill is not waited for, hence the polling.
  await expect.poll(() => isRunning(later)).toBe(false)
})
