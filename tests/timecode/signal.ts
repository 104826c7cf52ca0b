import { chunk, formatChunk, wavFile } from '../../src/desktop/media/testing/wav'
import { decodeLtcFrame } from '../../src/shared/timecode/ltc'
import { LtcDecoder } from '../../src/worklets/ltc/decoder'
import { LtcEncoder } from '../../src/worklets/ltc/encoder'
import { RATE } from '../harness/sound'

const BLOCK = 128

/** LTC at 25 fps that runs from a position on. */
export function ltcSignal(seconds: number, from = 0): Float32Array {
  const encoder = new LtcEncoder(RATE, { fps: 25, channel: 1, levelDb: -12 })
  const signal = new Float32Array(Math.round(seconds * RATE))
  for (let at = 0; at + BLOCK <= signal.length; at += BLOCK) {
    const now = at / RATE
    const transport = { playing: from + now >= 0, position: from + now, contextTime: now, locate: false }
    encoder.follow({ type: 'transport', ...transport, outputLatencySeconds: 0 }, at)
    encoder.process([signal.subarray(at, at + BLOCK)], at)
  }
  return signal
}

/** A song that tells at each moment where it is: it is made of LTC itself. */
export function tellingSong(seconds: number): Buffer {
  const samples = Buffer.alloc(Math.round(seconds * RATE) * 4)
  ltcSignal(seconds).forEach((value, frame) => {
    samples.writeInt16LE(Math.round(value * 32_767), frame * 4)
    samples.writeInt16LE(Math.round(value * 32_767), frame * 4 + 2)
  })
  return wavFile([formatChunk({ rate: RATE }), chunk('data', samples)])
}

export interface Reading {
  /** Seconds of the recording. */
  readonly at: number
  /** Seconds of the timecode. */
  readonly position: number
}

/** Every frame of a recorded line. */
export function readLtc(line: Float32Array): Reading[] {
  const readings: Reading[] = []
  const decoder = new LtcDecoder(RATE, 25, (report) => {
    const frame = 'bits' in report && decodeLtcFrame(report.bits, 25)
    if (frame) readings.push({ at: report.contextTime, position: frame.position })
  })
  decoder.process(line, 0)
  return readings
}

/** How far one line is behind another one at each frame, in milliseconds; frames that only one of them has don't count. */
export function lag(behind: readonly Reading[], ahead: readonly Reading[]): number[] {
  return behind.flatMap(({ at, position }) => {
    const near = ahead.find((one) => Math.abs(one.at - at) < 0.021)
    return near ? [Math.round((near.position - near.at - (position - at)) * 1000)] : []
  })
}
