import type { ChildProcess, spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { access, mkdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeTool } from '../media/testing/tones'
import { temporaryFolder } from '../testing/folder'
import { audioError, type MediaError } from './errors'
import { AudioPreparationQueue } from './preparation-queue'
import { startAudioProcess } from './tool-process'
import { cleanupAudioJobTemps, protectAudioOutput, withOutput } from './work-folders'

afterEach(() => vi.useRealTimers())

test('a job ends with the last line of its tool, even when that comes after the exit', async () => {
  const tool = await fakeTool('(sleep 0.1; echo last >&2) & exit 3')
  let errors = ''
  const { promise } = startAudioProcess({
    ffmpegPath: tool,
    args: [],
    timeoutMs: 5000,
    onStderr: (chunk) => {
      errors += chunk
    },
  })
  expect(await promise).toEqual({ code: 3 })
  expect(errors).toBe('last\n')
})

test('a tool that is not there fails the job in words', async () => {
  const { promise } = startAudioProcess({ ffmpegPath: '/nowhere/ffmpeg', args: [], timeoutMs: 5000 })
  await expect(promise).rejects.toMatchObject({ code: 'preparation_unavailable' })
})

/** A child that ignores being killed until the test lets it end. */
function stubbornChild() {
  const child = Object.assign(new EventEmitter(), { pid: 1, kill: vi.fn(() => true) })
  const spawnProcess = (() => child as unknown as ChildProcess) as unknown as typeof spawn
  return { child, spawnProcess }
}

test('a killed tool that does not exit blocks every further job until it does', async () => {
  vi.useFakeTimers()
  const { child, spawnProcess } = stubbornChild()
  const start = () =>
    startAudioProcess({ ffmpegPath: '/stubborn', args: [], timeoutMs: 100, spawnProcess, lowerPriority() {} })
  const failure = start().promise.catch((error: MediaError) => error)
  await vi.advanceTimersByTimeAsync(100 + 1499)
  expect(child.kill).toHaveBeenCalledWith('SIGKILL')
  await vi.advanceTimersByTimeAsync(1)
  const error = (await failure) as MediaError
  expect(error.code).toBe('preparation_timeout')
  expect(start).toThrow(expect.objectContaining({ code: 'native_worker_unavailable' }))
  child.emit('close', null)
  await error.toolGone
  expect(start).not.toThrow()
  child.emit('close', 0)
})

test('a failed work file takes its folder with it, unless a tool may still write there', async () => {
  const root = await temporaryFolder()
  const options = { root, prefix: 'compatible-', fileName: 'audio.wav' } as const
  let folder = ''
  const failing = (error: MediaError) =>
    withOutput(options, async (path) => {
      folder = join(path, '..')
      await writeFile(path, 'half')
      throw error
    }).catch(() => {})
  await failing(audioError('broken'))
  await expect(access(folder)).rejects.toThrow()

  const running = audioError('killed')
  running.toolGone = new Promise(() => {})
  await failing(running)
  expect(await cleanupAudioJobTemps(root)).toEqual({ removed: 0, protected: 1 })
})

test('what a tool had half written when the player was killed goes once that tool has ended', async () => {
  const root = await temporaryFolder()
  const folder = join(root, 'compatible-aB3dE6')
  await mkdir(folder)
  await protectAudioOutput(folder)
  const options = { args: [], outputFolder: folder, timeoutMs: 20_000 }
  await startAudioProcess({ ...options, ffmpegPath: await fakeTool('exit 0') }).promise
  const second = startAudioProcess({ ...options, ffmpegPath: await fakeTool('exec sleep 20') })
  expect(await cleanupAudioJobTemps(root)).toEqual({ removed: 0, protected: 1 })
  second.cancel()
  await expect(second.promise).rejects.toThrow()
  expect(await cleanupAudioJobTemps(root)).toEqual({ removed: 1, protected: 0 })
})

test('a start removes only abandoned work folders', async () => {
  const root = await temporaryFolder()
  const outside = await temporaryFolder()
  for (const name of ['compatible-aB3dE6', 'seekable-aB3dE', 'other-aB3dE6']) await mkdir(join(root, name))
  await writeFile(join(root, 'seekable-123456'), '')
  await symlink(outside, join(root, 'ombrix-audio-123456'))
  expect(await cleanupAudioJobTemps(root)).toEqual({ removed: 1, protected: 0 })
  await symlink(root, join(outside, 'link'))
  expect(await cleanupAudioJobTemps(join(outside, 'link'))).toEqual({ removed: 0, protected: 0 })
})

test('the slot runs one job at a time, the most urgent first, and lets playback go before', async () => {
  const slot = new AudioPreparationQueue()
  const ran: string[] = []
  let finish = () => {}
  let playing = false
  let urgency = 0
  const job = (name: string) => async () => void ran.push(name)
  const first = slot.enqueue(() => new Promise<void>((resolve) => (finish = resolve)))
  const background = slot.enqueue(job('background'), { priority: () => urgency })
  const deferrable = slot.enqueue(job('deferrable'), { priority: () => 0, shouldDefer: () => playing })
  const canceled = new AbortController()
  const dropped = slot.enqueue(job('dropped'), { signal: canceled.signal })
  const usual = slot.enqueue(job('usual'))

  canceled.abort()
  await expect(dropped).rejects.toMatchObject({ code: 'import_canceled' })
  playing = true
  slot.yieldToPlayback()
  await expect(deferrable).rejects.toMatchObject({ code: 'preparation_deferred' })
  urgency = 2
  finish()
  await Promise.all([first, background, usual])
  expect(ran).toEqual(['background', 'usual'])
})
