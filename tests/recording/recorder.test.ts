import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, open, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readCapture } from '../../src/desktop/recording/capture/read-capture'
import { summarizeCapture } from '../../src/desktop/recording/capture/summary'
import { buildFolder } from '../../tools/places.mjs'
import { openSoundServer, type SoundServer } from '../harness/sound'
import { playTone, TONE } from './tone'

const run = promisify(execFile)
const program = join(buildFolder, 'desktop', 'ombrix-record.js')

let folder: string
let server: SoundServer
let environment: NodeJS.ProcessEnv
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'recorder-'))
  server = await openSoundServer()
  environment = { ...process.env, ...server.environment }
  const sink = [
    'sink_name=mono',
    'rate=96000',
    'channels=1',
    `sink_properties='device.description="返送 单声道"'`,
  ]
  await run('pactl', ['load-module', 'module-null-sink', ...sink], { env: environment })
})
afterAll(async () => {
  await server.end()
  await rm(folder, { recursive: true })
})

async function recording(name: string, uid: string) {
  const path = join(folder, name)
  const child = spawn(process.execPath, [program, '--record', path, uid], { env: environment, stdio: 'pipe' })
  const events: { event: string; [field: string]: unknown }[] = []
  createInterface({ input: child.stdout }).on('line', (line) => events.push(JSON.parse(line)))
  const ended = once(child, 'exit').then(([code]) => code)
  const seconds = (least: number) =>
    expect
      .poll(() => events.findLast(({ event }) => event === 'meter')?.seconds ?? 0)
      .toBeGreaterThanOrEqual(least)
  const sounds = () =>
    expect.poll(() => events.findLast(({ event }) => event === 'meter')?.peak ?? 0).toBeGreaterThan(TONE / 2)
  const facts = async (recover = false) => {
    const file = await open(path, 'r+')
    try {
      const capture = await readCapture(file, recover)
      return { ...capture, ...(await summarizeCapture(file, capture)) }
    } finally {
      await file.close()
    }
  }
  return { child, events, ended, seconds, sounds, facts }
}

test('what an output plays becomes a file that reads, at its own rate, and nothing of another output', async () => {
  const { stdout } = await run(process.execPath, [program, '--devices'], { env: environment })
  const mono = JSON.parse(stdout).find((device: { name: string }) => device.name === '返送 单声道')
  const silence = playTone(server.environment, 'main')
  const quiet = await recording('quiet.wav', mono.uid)
  const take = await recording('tone.wav', '')
  await Promise.all([take.sounds(), quiet.seconds(0.5)])
  for (const { child } of [take, quiet]) child.stdin.end('stop\n')
  expect(await Promise.all([take.ended, quiet.ended])).toEqual([0, 0])
  silence()

  expect(take.events.map(({ event }) => event).filter((event) => event !== 'meter')).toEqual([
    'started',
    'capture-stopped',
    'finished',
  ])
  const facts = await take.facts()
  expect(facts).toMatchObject({ rate: 48_000, channels: 2 })
  expect(facts.peak).toBeCloseTo(TONE, 2)
  expect(take.events.at(-1)).toMatchObject({ reason: 'stopped', interrupted: false, peak: facts.peak })
  expect(await quiet.facts()).toMatchObject({ rate: 96_000, channels: 1, peak: 0 })
})

test('an output that is pulled out ends the recording with everything before, and nothing of a microphone', async () => {
  // The sound server moves whoever listened to what is left.
  const players = [playTone(server.environment, 'monitor'), playTone(server.environment, 'main', 4)]
  const take = await recording('pulled.wav', 'monitor')
  await take.sounds()
  await server.unplug('monitor')
  expect(await take.ended).toBe(0)
  for (const silence of players) silence()
  expect(take.events.at(-1)).toMatchObject({ event: 'finished', interrupted: true })
  const { frames, peak } = await take.facts()
  expect(frames).toBeGreaterThan(4_800)
  expect(peak).toBeCloseTo(TONE, 2)
})

test('a recorder that is killed leaves a file that reads, and one whose player is gone ends by itself', async () => {
  const killed = await recording('killed.wav', 'main')
  const left = await recording('left.wav', 'main')
  await Promise.all([killed.seconds(0.5), left.seconds(0.5)])
  killed.child.kill('SIGKILL')
  left.child.stdin.destroy()
  await Promise.all([killed.ended, left.ended])
  expect((await killed.facts(true)).frames).toBeGreaterThan(20_000)
  expect((await left.facts()).frames).toBeGreaterThan(20_000)
  const listening = async () =>
    (await run('pactl', ['list', 'short', 'source-outputs'], { env: environment })).stdout
  await expect.poll(listening).toBe('')
})
