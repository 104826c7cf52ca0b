/*
 * Tests how `verifyOverstatedFlac` treats its thread, with small scripts in place of the real
 * worker. The shared `declared` and `decoded` pass the checks that come before the thread, so a
 * test changes just the part it is about. The error codes tell a fault of the recording from a
 * walk that did not finish.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import type { AudioDecodeResult } from '../checks/analyser'
import { verifyOverstatedFlac } from './overstated'
import type { FlacFacts } from './stream-info'

/**
 * 50_000 frames are declared and 44_100 decoded. `hasMd5` is false for a sum of zeros, so no
 * `pcmIntegrity` is needed to get as far as the thread.
 */
const declared: FlacFacts = {
  kind: 'flac',
  startsAt: 0,
  frames: 50_000,
  sampleRate: 44_100,
  channels: 2,
  bitsPerSample: 24,
  md5: '0'.repeat(32),
}
/**
 * The duration has to equal 44_100 / 44_100 exactly, or the walk is refused before it starts.
 */
const decoded: AudioDecodeResult = {
  duration: 1,
  waveform: [],
  needsPreparation: false,
  decodeErrorRate: 0,
  frames: 44_100,
  sampleRate: 44_100,
  channels: 2,
}

async function worker(script: string): Promise<string> {
  const path = join(await temporaryFolder(), 'worker.cjs')
  await writeFile(path, `const { parentPort } = require('node:worker_threads'); ${script}`)
  return path
}

test('a walk that could not be finished says nothing about the recording', async () => {
  const cases: [string, string][] = [
    ['throw new Error("out of memory")', 'preparation_unavailable'],
    ['', 'preparation_unavailable'],
    ['parentPort.postMessage({ failed: "reading" })', 'preparation_unavailable'],
    ['parentPort.postMessage({ failed: "recording" })', 'invalid_audio'],
  ]
  for (const [script, code] of cases) {
    const walking = verifyOverstatedFlac('/song.flac', declared, decoded, {
      flacWorker: await worker(script),
    })
    await expect(walking, script).rejects.toMatchObject({ code })
  }
})

test('a cancelled walk ends with its thread', async () => {
  const canceling = new AbortController()
  // The endless loop lets the thread end by termination alone. Its message counts as an answer,
  // yet the cancellation has to win over it.
  const flacWorker = await worker('parentPort.postMessage({}); for (;;);')
  const walking = verifyOverstatedFlac('/song.flac', declared, decoded, {
    flacWorker,
    signal: canceling.signal,
  })
  // The thread and its abort listener are already set up here, because `verifyOverstatedFlac` runs
  // up to its first await within the call.
  canceling.abort()
  await expect(walking).rejects.toMatchObject({ code: 'import_canceled' })
})

test('no thread is started for a decode that proves nothing', async () => {
  const md5 = 'a'.repeat(32)
  const sum = { format: 'flac-native-le', bitsPerSample: 24, channels: 2, sampleRate: 44_100, md5 } as const
  // Each pair changes the passing facts in one respect. Where a checksum is declared, the sum of
  // the decode is absent, covers one frame too few, or differs.
  const cases: [Partial<FlacFacts>, Partial<AudioDecodeResult>][] = [
    [{ frames: 44_100 }, {}],
    [{}, { decodeErrorRate: 0.001 }],
    [{}, { channels: 1 }],
    [{ md5 }, {}],
    [{ md5 }, { pcmIntegrity: { ...sum, frames: 44_099 } }],
    [{ md5 }, { pcmIntegrity: { ...sum, frames: 44_100, md5: 'b'.repeat(32) } }],
  ]
  for (const [facts, result] of cases) {
    const walking = verifyOverstatedFlac(
      '/song.flac',
      { ...declared, ...facts },
      { ...decoded, ...result },
      { flacWorker: '/none' },
    )
    // Starting a worker from `/none` would end in `preparation_unavailable`, so this code shows
    // that the refusal came first.
    await expect(walking).rejects.toMatchObject({ code: 'invalid_audio' })
  }
})
