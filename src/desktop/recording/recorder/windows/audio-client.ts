import koffi from 'koffi'
import { type Address, guid, maker, method, out, question, WindowsFailure } from './com'

/** Brings the sound of an output, or of many. */
export const IAudioClient = {
  id: guid('1CB9AD4C-DBFA-4C32-B178-C2F568A703B2'),
  Initialize: method(3, 'int', 'uint32_t', 'int64_t', 'int64_t', 'void *', 'void *'),
  GetMixFormat: question<Address>(8, 'void *'),
  Start: method(10),
  Stop: method(11),
  SetEventHandle: method(13, 'void *'),
  GetService: maker(14, 'void *'),
}

/** Holds the sound that has come and was not yet taken. */
export const IAudioCaptureClient = {
  id: guid('C8ADBD64-E71E-48A0-A4DE-185C395CD317'),
  GetBuffer: method(3, out('void *'), out('uint32_t'), out('uint32_t'), out('uint64_t'), out('uint64_t')),
  ReleaseBuffer: method(4, 'uint32_t'),
}

/** The buffer can't be had now, or is being set up anew: Windows wants to be asked again later. */
const NOT_NOW: readonly number[] = [0x88890018 | 0, 0x8889000b | 0]
const SILENT = 2
const TIME_UNSURE = 4
const TIMES_PER_SECOND = 10_000_000

export interface Packet {
  frames: number
  samples: Float32Array<ArrayBuffer>
  /** When it was played, in seconds; null when Windows isn't sure. */
  at: number | null
}

/** Takes all that has come since the last time. */
export function* takePackets(capture: Address, channels: number): Generator<Packet> {
  while (true) {
    const data: Address[] = [0n]
    const [frames, flags, place, time] = [[0], [0], [0], [0]]
    try {
      IAudioCaptureClient.GetBuffer(capture, data, frames, flags, place, time)
    } catch (error) {
      if (error instanceof WindowsFailure && NOT_NOW.includes(error.code)) return
      throw error
    }
    const [count, marks] = [frames[0]!, flags[0]!]
    if (count === 0) return
    // What lies in a silent packet is no sound.
    const samples: Packet['samples'] =
      marks & SILENT ? new Float32Array(count * channels) : koffi.decode(data[0], 'float', count * channels)
    IAudioCaptureClient.ReleaseBuffer(capture, count)
    yield { frames: count, samples, at: marks & TIME_UNSURE ? null : Number(time[0]) / TIMES_PER_SECOND }
  }
}
