import { utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import type { FlacFacts } from '../flac/stream-info'
import type { AudioVerification, FlacFrameProof, StoredMedia } from '../store/records'
import { fakeTool, makeTone } from '../testing/tones'
import { chunk, formatChunk, wavFile } from '../testing/wav'
import { type AudioDecodeResult, WavWaveformAnalyzer } from './analyser'
import type { AudioCheckRequest } from './check-request'
import { declaredAudioData } from './container-facts'
import { AudioAssetVerifier } from './verifier'

const decoded = (more: Partial<AudioDecodeResult> = {}): AudioDecodeResult => ({
  duration: 1,
  waveform: Array(512).fill(0.5),
  needsPreparation: false,
  decodeErrorRate: 0,
  frames: 44100,
  sampleRate: 44100,
  channels: 1,
  ...more,
})
const media = (path: string, verification?: AudioVerification): StoredMedia =>
  ({ id: path, path, ...(verification ? { verification } : {}) }) as StoredMedia
const noProof = async (): Promise<FlacFrameProof> => {
  throw new Error('not asked for')
}

/** A decoder whose runs end when the test lets them. */
function slowDecoder() {
  const runs: { path: string; end: () => void }[] = []
  const decode = vi.fn(
    (path: string, _request: AudioCheckRequest) =>
      new Promise<AudioDecodeResult>((resolve) => runs.push({ path, end: () => resolve(decoded()) })),
  )
  const verifier = new AudioAssetVerifier({ decode, verifyShortFlac: noProof })
  const started = async (count: number) => {
    await vi.waitFor(() => expect(runs).toHaveLength(count), 10_000)
    return runs.map(({ path }) => path.slice(-1))
  }
  return { verifier, runs, started }
}

async function songs(names: string): Promise<StoredMedia[]> {
  const folder = await temporaryFolder()
  const paths = [...names].map((name) => join(folder, name))
  for (const path of paths) await writeFile(path, 'song')
  return paths.map((path) => media(path))
}

test('two checks run at once, what the operator waits for goes first, and equal requests share one', async () => {
  const { verifier, runs, started } = slowDecoder()
  const [a, b, c, d, e] = (await songs('abcde')) as [
    StoredMedia,
    StoredMedia,
    StoredMedia,
    StoredMedia,
    StoredMedia,
  ]
  const checks = [a, b].map((song) => verifier.inspect(song))
  const background = [c, d].map((song) => verifier.inspect(song, { background: true }))
  const urgent = verifier.inspect(e)
  const phases: string[] = []
  const joined = verifier.inspect(a, { onPhase: (phase) => phases.push(phase) })
  expect((await started(2)).sort()).toEqual(['a', 'b'])
  runs[0]?.end()
  expect((await started(3))[2]).toBe('e')
  expect(verifier.promote(d.id)).toBe(1)
  runs[1]?.end()
  expect((await started(4))[3]).toBe('d')
  runs[2]?.end()
  await started(5)
  for (const run of runs) run.end()
  const results = await Promise.all([...checks, ...background, urgent, joined])
  expect(results[0]).toBe(results[5])
  expect(phases.slice(-1)).toEqual(['native_validating'])
})

test('a check that nobody wants any more leaves the queue', async () => {
  const { verifier, runs, started } = slowDecoder()
  const [a, b, c] = (await songs('abc')) as [StoredMedia, StoredMedia, StoredMedia]
  const running = [a, b].map((song) => verifier.inspect(song))
  const canceling = new AbortController()
  const waiting = verifier.inspect(c, { signal: canceling.signal })
  canceling.abort()
  await expect(waiting).rejects.toMatchObject({ code: 'import_canceled' })
  await started(2)
  for (const run of runs) run.end()
  await Promise.all(running)
  expect(runs).toHaveLength(2)
})

test('a record holds until the file is touched', async () => {
  const [song] = (await songs('a')) as [StoredMedia]
  const decode = vi.fn(async () => decoded())
  const verifier = new AudioAssetVerifier({ decode, verifyShortFlac: noProof })
  const { verification } = await verifier.inspect(song)
  expect(await verifier.inspect(media(song.path, verification))).toMatchObject({
    cacheHit: true,
    cacheUpdated: false,
  })
  const { mpeg: _, ...older } = { ...verification, needsPreparation: true, flacPcmIntegrityVersion: 1 }
  const upgraded = await verifier.inspect(media(song.path, older))
  expect(upgraded).toMatchObject({
    cacheHit: true,
    cacheUpdated: true,
    verification: { mpeg: null, flacPcmIntegrityVersion: 2 },
  })
  expect(decode).toHaveBeenCalledTimes(1)
  await utimes(song.path, 1, 1)
  expect((await verifier.inspect(media(song.path, verification))).cacheHit).toBe(false)
})

test('a decode is held against what the container declares', async () => {
  const folder = await temporaryFolder()
  const wav = join(folder, 'a.wav')
  await writeFile(wav, wavFile([formatChunk({ rate: 44100, channels: 1 }), chunk('data', 88_200)]))
  const flac = await makeTone(join(folder, 'a.flac'))
  const { md5 } = (await declaredAudioData(flac, 1e6)) as FlacFacts
  const pcmIntegrity = {
    format: 's16le',
    bitsPerSample: 16,
    channels: 1,
    sampleRate: 44100,
    frames: 44100,
    md5,
  } as const
  const damaged = { needsPreparation: true, decodeErrorRate: 0.003 }
  const proof = {
    actualFrames: 40000,
    declaredFrames: 44100,
    blockSamples: 4096,
    frameCount: 10,
    withinOneFrame: false,
  }
  const cases: [string, Partial<AudioDecodeResult>, object | string][] = [
    [wav, {}, { needsPreparation: false }],
    [wav, { frames: 44099 }, 'WAV 音频数据不完整'],
    [flac, { ...damaged }, { needsPreparation: true }],
    [
      flac,
      { ...damaged, pcmIntegrity },
      { needsPreparation: false, diagnostics: [{ code: 'flac_pcm_verified_decode_error' }] },
    ],
    [flac, { frames: 40000 }, { needsPreparation: true, flacHeaderCorrection: proof }],
    [flac, { frames: 40000, ...damaged }, 'FLAC 音频数据不完整'],
    [wav, { duration: Number.NaN }, '音频处理组件返回无效数据'],
  ]
  for (const [path, result, expected] of cases) {
    const verifier = new AudioAssetVerifier({
      decode: async () => decoded(result),
      verifyShortFlac: async () => proof,
    })
    const checking = verifier.inspect(media(path))
    if (typeof expected === 'string') await expect(checking).rejects.toThrow(expected)
    else expect((await checking).verification).toMatchObject(expected)
  }
})

const WAV_OUTPUT = `printf '${[...wavFile([formatChunk(), chunk('data', 32)])]
  .map((byte) => `\\${byte.toString(8).padStart(3, '0')}`)
  .join('')}'`

test('the decoder says how much of a file is damaged, in the words of either kind of release', async () => {
  const named = (rate: string) =>
    `${WAV_OUTPUT}; echo "Decode error rate ${rate} exceeds maximum 0" >&2; exit 69`
  const unnamed = (second: number) => `case "$*" in *null*) exit ${second};; esac; ${WAV_OUTPUT}; exit 69`
  const cases: [string, number | string][] = [
    [WAV_OUTPUT, 0],
    [named('0.004'), 0.004],
    [named('0.006'), 'invalid_audio'],
    [unnamed(0), 0.005],
    [unnamed(69), 'invalid_audio'],
    [`${WAV_OUTPUT}; exit 1`, 'invalid_audio'],
    ['echo something else, and more of it', 'preparation_unavailable'],
  ]
  for (const [script, expected] of cases) {
    const analyser = new WavWaveformAnalyzer({ ffmpegPath: await fakeTool(script) })
    const decoding = analyser.inspect('/song')
    if (typeof expected === 'string') await expect(decoding, script).rejects.toMatchObject({ code: expected })
    else
      expect(await decoding, script).toMatchObject({
        decodeErrorRate: expected,
        needsPreparation: expected > 0,
      })
  }
})

test('a closed decoder ends its child and refuses the rest', async () => {
  const analyser = new WavWaveformAnalyzer({ ffmpegPath: await fakeTool('exec sleep 20') })
  const decodes = ['/a', '/b'].map((path) => analyser.inspect(path))
  await vi.waitFor(() => expect(analyser.child).toBeDefined(), 10_000)
  analyser.dispose()
  const outcomes = await Promise.allSettled([...decodes, analyser.inspect('/c')])
  const closed = { reason: expect.objectContaining({ message: '音频分析已关闭' }) }
  expect(outcomes).toMatchObject([closed, closed, closed])
})
