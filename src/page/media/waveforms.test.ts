import { afterEach, expect, test, vi } from 'vitest'
import { type Answers, createJoinedBridge } from '../bridge/joined'
import type { AudioHost } from '../env'
import { ManualClock } from '../testing/clock'
import { createWaveforms } from './waveforms'

const STORED = `/media/${'a'.repeat(64)}`
const peaks = new Array(512).fill(0.5)
const MB = 1024 * 1024

afterEach(() => vi.unstubAllGlobals())

/** The page's own decoder finds two samples, one of them no number; a file of that size has to be fetched. */
function setUp(answers: Answers, size = MB) {
  const headers = new Headers({ 'content-length': String(size) })
  vi.stubGlobal('fetch', async () => new Response(new Uint8Array(64), { headers }))
  const decode = vi.fn(async () => ({
    length: 2,
    numberOfChannels: 1,
    getChannelData: () => Float32Array.of(Number.POSITIVE_INFINITY, -0.25),
  }))
  const newContext = () => ({ decodeAudioData: decode, close: async () => {} }) as unknown as AudioContext
  const audio: Pick<AudioHost, 'newContext'> = { newContext }
  const desktop = createJoinedBridge(answers).bridge
  return { decode, ...createWaveforms({ audio, env: new ManualClock(), desktop }) }
}

const desktopGives = (waveform: number[] | null): Answers => ({
  'ombrixDesktop.getAudioWaveform': () => waveform,
  'ombrixDesktop.getCachedAudioWaveform': () => waveform && { waveform },
})

test.each<[string, Answers, string, Parameters<typeof setUp>[1], number, boolean, number[], number]>([
  ['the desktop half has decoded', desktopGives(peaks), STORED, MB, 10, false, peaks, 0],
  ['only the page can decode', desktopGives(null), STORED, MB, 10, false, [0, 1], 1],
  ['nobody may decode in the background', desktopGives(null), STORED, MB, 10, true, [], 0],
  ['the page holds in memory', {}, 'blob:song', MB, 10, true, [0, 1], 1],
  ['is too large', {}, 'blob:song', 40 * MB, 10, false, [], 0],
  ['is too long', {}, 'blob:song', MB, 700, false, [], 0],
])(
  'the waveform of a file that %s',
  async (_name, answers, src, size, seconds, background, expected, decodes) => {
    const { extractWaveform, decode } = setUp(answers, size)
    const bins = expected.length === 2 ? 2 : 512
    expect(await extractWaveform(src, bins, seconds, { background })).toEqual(expected)
    expect(decode).toHaveBeenCalledTimes(decodes)
  },
)

test.each([
  [peaks, { waveform: peaks }],
  [peaks.slice(1), null],
  [[...peaks.slice(1), 1.2], null],
])('a remembered waveform is taken only when it is whole', async (waveform, expected) => {
  expect(await setUp(desktopGives(waveform)).readCachedWaveform(STORED)).toEqual(expected)
})
