import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { validFineWaveformDetail, validWaveformDetail } from '#shared/media/waveform-detail'
import { chunk, formatChunk, wavFile } from '../testing/wav'
import { PcmPeaks } from './pcm-peaks'

const samplesOf = (values: number[]) => Buffer.from(Int16Array.from(values).buffer)
const streamOf = (samples: Buffer, channels = 1) =>
  wavFile([formatChunk({ channels }), chunk('LIST', 5), chunk('data', samples, 0xffffffff)])
const levels = (detail: { peak: string } | undefined) => [...Buffer.from(detail?.peak ?? '', 'base64')]
const level = (peak: number) => Math.round(255 * Math.sqrt(peak / 32768))

function read(stream: Buffer, pieces = stream.length): PcmPeaks {
  const peaks = new PcmPeaks({ hashPcm: true })
  for (let at = 0; at < stream.length; at += pieces) peaks.push(stream.subarray(at, at + pieces))
  return peaks
}

test('short files share cells between bins, and opposite channels do not cancel', () => {
  const fine = levels(read(streamOf(samplesOf([100, -200, 300]))).fineDetail())
  expect([fine.length, fine[0], fine[21], fine[63]]).toEqual([64, level(100), level(200), level(300)])
  const stereo = read(streamOf(samplesOf([20000, -20000, -32768, 0]), 2))
  expect(new Set(levels(stereo.detail()))).toEqual(new Set([level(20000), 255]))
  expect(stereo.finish().slice(0, 1)).toEqual([0.61])
})

test('the result is the same in whatever pieces the stream comes', () => {
  const samples = samplesOf(Array.from({ length: 3001 * 3 }, (_, at) => (at * 7919) % 30000))
  const stream = streamOf(samples, 3)
  const whole = read(stream)
  for (const pieces of [1, 7, 64]) {
    const peaks = read(stream, pieces)
    expect(peaks.detail()).toEqual(whole.detail())
    expect(peaks.pcmIntegrity()).toEqual(whole.pcmIntegrity())
  }
  const md5 = createHash('md5').update(samples).digest('hex')
  expect(whole.pcmIntegrity()).toMatchObject({ frames: 3001, channels: 3, md5 })
})

test('a long file keeps each peak in its place in the same memory', () => {
  const frames = 700_000
  const samples = new Int16Array(frames)
  samples[0] = 1000
  samples[frames / 2] = 2000
  samples[frames - 1] = 3000
  const peaks = read(streamOf(Buffer.from(samples.buffer)), 65_536)
  const loud = (detail: { peak: string } | undefined) =>
    levels(detail).flatMap((value, bin) => (value > 0 ? [[bin, value]] : []))
  expect(peaks.frames).toBe(frames)
  expect(loud(peaks.detail())).toEqual([
    [0, level(1000)],
    [1024, level(2000)],
    [2047, level(3000)],
  ])
  expect(loud(peaks.fineDetail()).map(([bin]) => bin)).toEqual([0, 32768, 65535])
  expect(validFineWaveformDetail(peaks.fineDetail()) && !validWaveformDetail(peaks.fineDetail())).toBe(true)
})

test('streams that are no complete 16-bit WAV are refused', () => {
  const sound = samplesOf([1, 2])
  const cases: [Buffer, string][] = [
    [Buffer.from('ID3 something else'), '波形解码输出无效'],
    [wavFile([chunk('data', sound)]), '波形解码缺少音频格式'],
    [wavFile([chunk('LIST', 0, 70_000)]), '波形解码文件头过大'],
    [wavFile([formatChunk({ bits: 24 }), chunk('data', sound)]), '波形解码格式不受支持'],
    [wavFile([formatChunk({ tag: 3 }), chunk('data', sound)]), '波形解码格式不受支持'],
    [wavFile([formatChunk()]), '波形解码数据不完整'],
    [streamOf(sound).subarray(0, -1), '波形解码数据不完整'],
  ]
  for (const [stream, message] of cases) expect(() => read(stream).finish()).toThrow(message)
  const silent = read(streamOf(Buffer.alloc(0)))
  expect([silent.finish(), silent.detail(), silent.pcmIntegrity()]).toEqual([[], undefined, undefined])
})

test('a detail of another form counts as absent', () => {
  const peak = (bytes: number) => Buffer.alloc(bytes).toString('base64')
  const valid = { v: 1, bins: 64, peak: peak(64) }
  expect(validWaveformDetail(valid)).toBe(true)
  const others = [
    null,
    { ...valid, v: 2 },
    { ...valid, peak: peak(65) },
    { ...valid, peak: peak(66) },
    { v: 1, bins: 63, peak: peak(63) },
    { ...valid, peak: `*${valid.peak.slice(1)}` },
  ]
  expect(others.filter((other) => validWaveformDetail(other))).toEqual([])
})
