/*
 * Checks the limiter with computed signals, most of them sent through `play`, which feeds a fresh
 * limiter block by block and returns input, output and latency. Output lags input by that latency,
 * so every comparison of the two has to shift one of them. The measuring helpers work on whole
 * recordings, so a fault at the seam of two blocks shows up too.
 */
import { describe, expect, it } from 'vitest'
import { OutputProtectionDSP } from './limiter'

const RATE = 48000
const BLOCK = 128

type Signal = (frame: number) => number

/** Plays stereo signals through a limiter, in blocks as on the audio thread. */
function play(seconds: number, left: Signal, right: Signal = left, rate = RATE) {
  const dsp = new OutputProtectionDSP(rate, 2)
  const frames = Math.round((seconds * rate) / BLOCK) * BLOCK
  const input = [left, right].map((signal) =>
    Float32Array.from({ length: frames }, (_, frame) => signal(frame)),
  )
  const output = [new Float32Array(frames), new Float32Array(frames)]
  let broken = false
  for (let at = 0; at < frames; at += BLOCK) {
    const block = (channel: Float32Array) => channel.subarray(at, at + BLOCK)
    // The limiter stands before `||` on purpose: the other way round, the first broken block would
    // keep all later ones from being processed, and the output would end in zeros.
    broken = dsp.process(input.map(block), output.map(block), BLOCK) || broken
  }
  return { input, output, broken, latency: dsp.latencyFrames }
}

const sine =
  (hertz: number, level: number, phase = 0): Signal =>
  (frame) =>
    level * Math.sin((2 * Math.PI * hertz * frame) / RATE + phase)

const highest = (samples: Float32Array, from = 0) =>
  samples.subarray(from).reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0)

/** The true peak, by interpolation eight times as fine with a long filter. */
function truePeak(samples: Float32Array, from: number, to: number): number {
  // Reads 32 samples to either side, so `from` must be at least 32 and `to` at most the length
  // less 32; beyond that the sum becomes NaN.
  let peak = 0
  for (let frame = from; frame < to; frame++) {
    for (let point = 0; point < 8; point++) {
      let value = 0
      for (let tap = -32; tap <= 32; tap++) {
        const distance = Math.PI * (tap - point / 8)
        const window = Math.cos(distance / 66) ** 2
        value += samples[frame + tap]! * (distance === 0 ? 1 : (Math.sin(distance) / distance) * window)
      }
      peak = Math.max(peak, Math.abs(value))
    }
  }
  return peak
}

describe('output limiter', () => {
  it.each([44100, 48000, 96000])('delays quiet sound by 5 ms and changes no bit of it, at %i Hz', (rate) => {
    const { input, output, latency } = play(0.2, sine(997, 0.99), sine(60, 0.5), rate)
    // For 44100 Hz that is 220.5, rounded up to 221. The level of 0.99 is high enough to have the
    // points between samples computed, and still the gain has to stay at exactly 1.
    expect(latency).toBe(Math.ceil(rate * 0.005))
    input.forEach((channel, index) => {
      expect(output[index]!.subarray(latency)).toEqual(channel.subarray(0, -latency))
    })
  })

  it.each([
    ['a steady tone 12 dB over', sine(440, 4)],
    ['single peaks', (frame: number) => (frame % 4000 === 2000 ? -7 : 0.3)],
    ['bursts of noise', (frame: number) => (frame % 9000 < 3000 ? 6 * Math.sin(frame ** 2) : 0.2)],
    ['a jump from silence', (frame: number) => (frame < 3000 ? 0 : 3)],
  ])('holds %s to full scale without the last clamp', (_, signal) => {
    const { output } = play(1, signal)
    // The bound lies between the limiter's own ceiling of 0.99999 and the clamp at 1: a sample
    // that only the clamp had stopped would be 1 and fail here.
    expect(highest(output[0]!)).toBeLessThanOrEqual(0.999995)
    expect(highest(output[0]!)).toBeGreaterThan(0.6)
  })

  it('holds peaks between the samples, too', () => {
    // At a quarter of the sample rate, samples of 1 stand for a wave of 1.41.
    const { input, output } = play(0.3, sine(RATE / 4, Math.SQRT2, Math.PI / 4))
    expect(highest(input[0]!)).toBeCloseTo(1, 4)
    expect(truePeak(output[0]!, 4000, 4100)).toBeLessThan(1.02)
  })

  it('turns both channels down together, and comes back to untouched sound', () => {
    const loud = (frame: number) => frame > 4800 && frame < 9600
    const { input, output, latency } = play(
      1.5,
      (frame) => sine(300, loud(frame) ? 2 : 0.5)(frame),
      sine(700, 0.5),
    )
    // The right channel is never too loud itself, so its ratio shows the shared gain: a left level
    // of 2 asks for 0.5. Frame 8010 is 116.8 periods into 700 Hz, well away from a zero that would
    // spoil the division.
    const ratio = (frame: number) => output[1]![frame + latency]! / input[1]![frame]!
    expect(ratio(8010)).toBeCloseTo(0.5, 1)
    const end = output[1]!.length
    // From 0.5 the release needs about 8.5 time constants of 50 ms, or 0.43 s, to pass 0.9999 and
    // snap to 1. The compared stretch begins 0.8 s after the loud part, so equality to the bit is
    // fair.
    expect(output[1]!.subarray(end - 24000)).toEqual(input[1]!.subarray(end - 24000 - latency, end - latency))
  })

  it('does not bend a bass note', () => {
    const { output } = play(2, sine(50, 2))
    // Peaks of a 50 Hz tone come 10 ms apart, which the hold of 20 ms bridges. The first second,
    // with the gain still settling, is left out; the second one holds 50 whole periods, so sine
    // and cosine separate cleanly.
    const steady = output[0]!.subarray(RATE)
    let [inPhase, quadrature, power] = [0, 0, 0]
    steady.forEach((sample, frame) => {
      const angle = (2 * Math.PI * 50 * frame) / RATE
      inPhase += sample * Math.sin(angle)
      quadrature += sample * Math.cos(angle)
      power += sample ** 2
    })
    // The energy of the best fitting 50 Hz tone. What remains of the power is distortion, and its
    // root must stay below 1 %.
    const note = (2 * (inPhase ** 2 + quadrature ** 2)) / steady.length
    expect(Math.sqrt(Math.max(0, power - note) / power)).toBeLessThan(0.01)
  })

  it('plays samples that are no numbers as silence, and says so', () => {
    const { output, broken } = play(0.1, (frame) => (frame === 1000 ? Number.NaN : 0.25))
    expect(broken).toBe(true)
    expect(output[0]![1000 + 240]).toBe(0)
    expect(output[0]![1001 + 240]).toBe(0.25)
    expect(play(0.1, sine(100, 0.5)).broken).toBe(false)
  })

  it('forgets a channel that was away', () => {
    const dsp = new OutputProtectionDSP(RATE, 2)
    const run = (channels: number, level: number) => {
      const block = () => Array.from({ length: channels }, () => new Float32Array(BLOCK).fill(level))
      const output = block()
      dsp.process(level ? block() : [], output, BLOCK)
      return output
    }
    run(2, 0.5)
    run(1, 0.5)
    // The 0.5 of the first run would leave at frames 240 to 367, and this third run covers 256 to
    // 383. Channel 1 missed the second run, so its delay line has to be emptied before it plays
    // again.
    expect(highest(run(2, 0)[1]!)).toBe(0)
  })
})
