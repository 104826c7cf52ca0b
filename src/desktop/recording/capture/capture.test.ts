import { mkdtemp, open, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { recoverEndpointTake } from './endpoint-recovery'
import { writeRecordingExcerpt } from './excerpt'
import { recordingHeader } from './header'
import { readCapture } from './read-capture'
import { summarizeCapture } from './summary'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'captures-'))
})
afterAll(() => rm(folder, { recursive: true }))

/** A mono recording at 8 kHz whose header names `named` frames. */
async function capture(name: string, samples: number[], named = samples.length, extra = 0) {
  const path = join(folder, name)
  const header = recordingHeader({ frames: named, rate: 8_000, channels: 1 })
  await writeFile(path, Buffer.concat([header, floats(samples), Buffer.alloc(extra)]))
  return path
}
const floats = (samples: number[]) => Buffer.from(new Float32Array(samples).buffer)

async function read(path: string, recover = false) {
  const file = await open(path, 'r+')
  try {
    return await readCapture(file, recover)
  } finally {
    await file.close()
  }
}

test('a recording that nobody finished is completed to its last whole frame, and nothing else is touched', async () => {
  const broken = await capture('broken.wav', [0.1, 0.2, 0.3], 0, 3)
  await expect(read(broken)).rejects.toThrow('录音文件不完整，请重录')
  expect(await read(broken, true)).toEqual({ frames: 3, rate: 8_000, channels: 1 })
  expect(await readFile(broken)).toEqual(await readFile(await capture('whole.wav', [0.1, 0.2, 0.3])))

  for (const foreign of [await capture('empty.wav', [], 0, 3), await capture('long.wav', [0.1], 1, 1)]) {
    const before = await readFile(foreign)
    await expect(read(foreign, true)).rejects.toThrow('录音文件不完整，请重录')
    expect(await readFile(foreign)).toEqual(before)
  }
})

test('an excerpt keeps its samples unless they are too loud or a level was chosen', async () => {
  const source = await capture('take.wav', [0, 0.5, Number.NaN, 1.2, -0.2, 0.125])
  const excerpt = async (name: string, edit: { gainDb: number; peak: number }) => {
    const target = join(folder, name)
    const range = { start: 0.6 / 8_000, end: 5.4 / 8_000, title: '' }
    await writeRecordingExcerpt(source, target, { ...range, ...edit })
    expect(await read(target)).toMatchObject({ frames: 4 })
    return (await readFile(target)).subarray(56)
  }
  expect(await excerpt('plain.wav', { gainDb: 0, peak: 0.5 })).toEqual(floats([0.5, Number.NaN, 1.2, -0.2]))
  expect(await excerpt('loud.wav', { gainDb: 0, peak: 1.2 })).toEqual(floats([0.5, 0, 0.99, -0.2]))
  const raised = floats([0.99, 0, 0.99, Math.fround(-0.2) * 10 ** (12 / 20)])
  expect(await excerpt('raised.wav', { gainDb: 20, peak: 1.2 })).toEqual(raised)
})

test('of a recording that went on too long only the part known to be safe is published', async () => {
  const raw = await capture('endpoint-capture.wav', [0.1, 0.2, 0.3], 0)
  const sizes = join(folder, 'endpoint-safe-bytes')
  await writeFile(sizes, '56')
  await expect(recoverEndpointTake(folder, sizes, raw)).rejects.toThrow('无效的录音恢复信息')
  await writeFile(sizes, String(56 + 2 * 4 + 3))
  await recoverEndpointTake(folder, sizes, raw)
  expect(await readFile(join(folder, 'take.wav'))).toEqual(
    await readFile(await capture('safe.wav', [0.1, 0.2])),
  )
  expect((await stat(raw)).size).toBe(56 + 3 * 4)
})

test('the picture of a recording shows each peak in its own column, across the blocks in which it is read', async () => {
  const samples = new Array<number>(200_000).fill(0)
  samples[0] = 0.5
  samples[100_000] = -0.75
  samples[199_999] = Number.POSITIVE_INFINITY
  const file = await open(await capture('long-take.wav', samples), 'r')
  const { waveform, peak } = await summarizeCapture(file, { frames: samples.length, channels: 1 })
  await file.close()
  expect(peak).toBe(0.75)
  expect(waveform.flatMap((value, column) => (value > 0 ? [[column, value]] : []))).toEqual([
    [0, 0.5],
    [384, 0.75],
  ])
})
