import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { bundles } from '../../../../tools/bundles'
import { temporaryFolder } from '../../testing/folder'
import { TestClock } from '../testing/test-clock'
import { AttemptBudget } from './attempts'
import { PairingWorker } from './pairing-worker'

/** The thread as the program has it. */
async function buildThread(): Promise<string> {
  const folder = await temporaryFolder()
  const { config } = bundles(process.cwd()).find(({ name }) => name === 'pairing thread')!
  await build({ configFile: false, logLevel: 'error', ...config, build: { ...config.build, outDir: folder } })
  await writeFile(join(folder, 'package.json'), '{"type":"module"}')
  return join(folder, 'pairing-worker.js')
}

test('two threads with one code end with the same key; with two codes nobody learns why they don’t', async () => {
  const thread = await buildThread()
  const open = () => {
    const worker = new PairingWorker(thread, new TestClock())
    onTestFinished(() => worker.close())
    return worker
  }
  const [host, follower, stranger] = [open(), open(), open()]
  const challenge = await host.request('server', { code: '012345' })
  const refused = { message: 'Pairing verification failed' }
  await expect(host.request('server', { code: '012345' })).rejects.toMatchObject(refused)

  const { A, M1 } = await follower.request('client', { code: '012345', ...challenge })
  await expect(host.request('serverProof', { A: A.toUpperCase(), M1 })).rejects.toMatchObject(refused)
  const { M2, key } = await host.request('serverProof', { A, M1 })
  expect(await follower.request('clientProof', { M2 })).toEqual({ key })
  expect(key).toMatch(/^[a-f0-9]{64}$/)

  const guess = await stranger.request('client', { code: '012346', ...challenge })
  await expect(host.request('serverProof', guess)).rejects.toMatchObject(refused)

  const waiting = stranger.request('clientProof', { M2 })
  stranger.close()
  await expect(waiting).rejects.toMatchObject({ code: 'PAIRING_CLOSED' })
  await expect(new PairingWorker(`${thread}.missing`).request('server', { code: '1' })).rejects.toThrow()
})

test('codes can be tried five times a minute from one computer, and 24 times from all', () => {
  const clock = new TestClock()
  const budget = new AttemptBudget(clock)
  const tries = (address: string, count: number) =>
    Array.from({ length: count }, () => budget.reserve(address)).filter(Boolean).length
  expect(tries('10.0.0.1', 9)).toBe(5)
  expect(['10.0.0.2', '10.0.0.3', '10.0.0.4', '10.0.0.5'].map((address) => tries(address, 9))).toEqual([
    5, 5, 5, 4,
  ])
  clock.advance(60_001)
  expect(tries('10.0.0.1', 9)).toBe(5)
})
