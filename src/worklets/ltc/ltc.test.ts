import { describe, expect, it } from 'vitest'
import { formatTimecode, timecodeFrameAt } from '#shared/timecode/frames'
import { decodeLtcFrame } from '#shared/timecode/ltc'
import { RATES, type TimecodeRate } from '#shared/timecode/rates'
import type { LtcInputReport, LtcTransport } from '#shared/timecode/worklets'
import { LtcDecoder } from './decoder'
import { LtcEncoder } from './encoder'

const RATE = 48000
const BLOCK = 128

type Said = Partial<LtcTransport> | null

/** Plays an encoder that hears every 10 ms what `say` answers for that time; null is silence of the page. */
function encode(
  seconds: number,
  say: (now: number) => Said,
  { fps = 25 as TimecodeRate, channel = 1, levelDb = -18, rate = RATE } = {},
) {
  const encoder = new LtcEncoder(rate, { fps, channel, levelDb })
  const frames = Math.round((seconds * rate) / BLOCK) * BLOCK
  const outputs = [new Float32Array(frames), new Float32Array(frames)]
  const starved: number[] = []
  let step = -1
  for (let at = 0; at < frames; at += BLOCK) {
    const now = at / rate
    if (Math.floor(now * 100) > step) {
      step = Math.floor(now * 100)
      const said = say(now)
      const usual = { position: now, playing: true, contextTime: now, locate: false, outputLatencySeconds: 0 }
      if (said) encoder.follow({ type: 'transport', ...usual, ...said }, at)
    }
    const blocks = outputs.map((output) => output.subarray(at, at + BLOCK))
    if (encoder.process(blocks, at)) starved.push(now)
  }
  return { outputs, signal: outputs[channel - 1] ?? new Float32Array(), starved }
}

function decode(signal: Float32Array, fps: TimecodeRate, rate = RATE) {
  const reports: LtcInputReport[] = []
  const decoder = new LtcDecoder(rate, fps, (report) => reports.push(report))
  for (let at = 0; at < signal.length; at += BLOCK) decoder.process(signal.subarray(at, at + BLOCK), at)
  const frames = reports.flatMap((report) => {
    const frame = 'bits' in report && decodeLtcFrame(report.bits, fps)
    return frame ? [{ ...report, frame, early: frame.position - report.contextTime }] : []
  })
  return { reports, frames }
}

const changes = (signal: Float32Array) =>
  [...signal.keys()].filter((at) => at > 0 && signal[at] !== signal[at - 1])

describe('LTC', () => {
  it.each(RATES.flatMap((fps) => [44100, 48000, 96000].map((rate) => [fps, rate] as const)))(
    'comes back at %d fps and %d Hz with each frame at its own time',
    (fps, rate) => {
      const start = 3599.123
      const { signal } = encode(3, (now) => ({ position: start + now }), { fps, rate })
      const { frames, reports } = decode(signal, fps, rate)
      expect(frames.length).toBe(reports.length)
      expect(frames.length).toBeGreaterThan(3 * fps - 4)
      for (const { early } of frames) expect(Math.abs(early - start)).toBeLessThan(0.0001)
    },
  )

  it('is a square wave of two levels on its channel alone', () => {
    const { signal, outputs } = encode(0.2, () => ({}), { channel: 2, levelDb: -40 })
    const level = Math.fround(10 ** (-30 / 20))
    expect(new Set(signal)).toEqual(new Set([-level, level]))
    expect(new Set(outputs[0])).toEqual(new Set([0]))
    // The 24 samples of a 0 and the 12 of half a 1, at 25 fps.
    const edges = changes(signal)
    expect(new Set(edges.slice(1).map((at, index) => at - edges[index]!))).toEqual(new Set([12, 24]))
    expect(new Set(encode(0.1, () => ({}), { channel: 3 }).outputs.flatMap((output) => [...output]))).toEqual(
      new Set([0]),
    )
  })

  it('makes the age of a message good, and waits for a programme that is heard later', () => {
    const { signal } = encode(1, (now) => ({ position: now + 8, contextTime: now - 0.05 }))
    expect(decode(signal, 25).frames[0]!.early).toBeCloseTo(8.05, 4)
    const held = encode(1, (now) => ({ position: now + 8, outputLatencySeconds: 0.03 }))
    expect(changes(held.signal)[0]).toBe(1440)
    expect(decode(held.signal, 25).frames[0]!.early).toBeCloseTo(8 - 0.03, 4)
  })

  it('glides over small differences without losing a frame, and begins anew after a large one or when told', () => {
    const jumpBy = (seconds: number, locate = false) => {
      const { signal } = encode(14, (now) => ({
        // A page tells the place in steps, and late.
        position: 60 + Math.floor(now * 48) / 48 + (now >= 4 ? seconds : 0),
        locate: locate && Math.abs(now - 4) < 0.005,
      }))
      const { frames } = decode(signal, 25)
      const early = frames.map((one) => (one.early - 60) * 1000)
      return { lost: Math.round(14 * 25 + seconds * 25) - frames.length, end: early.at(-1)! - early[90]! }
    }
    for (const seconds of [0.05, -0.05]) {
      const { lost, end } = jumpBy(seconds)
      expect(lost).toBeLessThan(3)
      expect(end).toBeCloseTo(seconds * 1000, -1)
    }
    for (const [seconds, locate] of [
      [0.09, false],
      [0.01, true],
      [-7.77, false],
    ] as const) {
      expect(jumpBy(seconds, locate).end).toBeCloseTo(seconds * 1000, -1)
    }
  })

  it('is silent while nothing plays and after broken messages', () => {
    const silent: Said[] = [{ playing: false }, { position: Number.NaN }, { outputLatencySeconds: 0.2 }]
    for (const said of silent) {
      const { signal, starved } = encode(0.4, (now) => (now < 0.2 ? {} : said))
      expect(changes(signal).at(-1)! / RATE).toBeCloseTo(0.2, 2)
      expect(starved).toEqual([])
    }
  })

  it('is silent while the page stands still, and gives up after three seconds', () => {
    const { starved } = encode(5, (now) => (now < 1 ? {} : null))
    expect(starved).toHaveLength(1)
    expect(starved[0]).toBeCloseTo(3.99, 2)
    const { signal, starved: never } = encode(3, (now) => (now < 1 || now > 2.2 ? {} : null))
    expect(never).toEqual([])
    const labels = decode(signal, 25).frames.map(({ frame }) => formatTimecode(frame))
    expect(labels).toContain('00:00:01:10')
    expect(labels).not.toContain('00:00:01:20')
    expect(labels.at(-1)).toBe('00:00:02:23')
  })

  it('is told apart from another rate, once a second', () => {
    const { signal } = encode(2.5, () => ({}))
    const { reports } = decode(signal, 30)
    expect(reports).toHaveLength(3)
    expect(reports[0]).toEqual({ rateMismatch: true, detectedFps: expect.closeTo(25, 1) })
  })

  it('has no other rate because the line was silent for a while, or has lost a moment', () => {
    const { signal } = encode(3, (now) => ({ playing: now < 1 || now >= 2 }))
    for (const lost of [0, 512, 1000, 1920]) {
      const line = signal.filter((_, at) => at < 24_300 || at >= 24_300 + lost)
      const { frames, reports } = decode(line, 25)
      expect(frames.length).toBeGreaterThan(40)
      expect(reports.filter((report) => 'rateMismatch' in report)).toEqual([])
    }
  })

  it('is read off a weak, slanted line with hum and noise, and never out of noise alone', () => {
    const { signal } = encode(2, () => ({}))
    let smooth = 0
    const line = signal.map((sample, at) => {
      smooth += (sample - smooth) * 0.4
      return smooth * 0.05 + 0.0003 * Math.sin(at / 150) + 0.0003 * Math.sin(at ** 2)
    })
    const { frames } = decode(line, 25)
    expect(frames.length).toBeGreaterThan(45)
    expect(frames.every(({ frame }, at) => at === 0 || frame.position > frames[at - 1]!.frame.position)).toBe(
      true,
    )
    expect(formatTimecode(frames[0]!.frame)).toBe(formatTimecode(timecodeFrameAt(0.04, 25)))
    expect(
      decode(
        signal.map((_, at) => 0.1 * Math.sin(at ** 2)),
        25,
      ).reports,
    ).toEqual([])
    expect(
      decode(
        signal.map((sample) => sample * 0.003),
        25,
      ).reports,
    ).toEqual([])
  })
})
