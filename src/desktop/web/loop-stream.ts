import { type FileHandle, open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { isMediaId } from '#shared/identifiers'
import { sendText } from './answers'
import { type MadeFile, serveMade } from './made-file'
import type { MediaSource } from './media'

const DAY_SECONDS = 24 * 60 * 60
/** Stands for a size that is told as a number of 64 bits. */
const TOLD_ELSEWHERE = 0xffffffff
const LARGE_SIZES_BYTES = 28

/** The samples of a WAV file, as they lie there. */
export interface LoopSamples {
  readonly path: string
  /** The body of its format chunk. */
  readonly format: Buffer
  readonly sampleRate: number
  readonly at: number
  readonly frames: number
  readonly frameBytes: number
}

/** Serves a range of a medium, in frames, as a file that repeats it for a day: for the browser, a loop has no end. */
export async function serveLoop(
  request: IncomingMessage,
  response: ServerResponse,
  mediaId: string,
  wanted: string,
  source: MediaSource,
): Promise<void> {
  const samples = isMediaId(mediaId) ? await source.loopSamples(mediaId) : null
  const loop = samples && endlessLoop(samples, wanted)
  if (!loop) return sendText(response, 404, 'Not Found')
  await serveMade(request, response, loop)
}

/** None: the range doesn't lie within the samples. */
function endlessLoop(samples: LoopSamples, wanted: string): MadeFile | null {
  const [first, end] = (/^(\d+)-(\d+)$/.exec(wanted) ?? []).slice(1).map(Number)
  if (first === undefined || end === undefined || first >= end || end > samples.frames) return null
  const { path, sampleRate, frameBytes } = samples
  const passBytes = (end - first) * frameBytes
  const passAt = samples.at + first * frameBytes
  const passes = Math.ceil((DAY_SECONDS * sampleRate) / (end - first))
  const head = headerFor(samples.format, passes * passBytes, passes * (end - first))

  /** Fills the buffer with what lies at this place behind the header. */
  async function fill(file: FileHandle, into: Buffer, from: number): Promise<void> {
    // A pass that is there once already is not read again.
    const own = Math.min(into.length, passBytes)
    for (let done = 0; done < own; ) {
      const within = (from + done) % passBytes
      const length = Math.min(own - done, passBytes - within)
      const { bytesRead } = await file.read(into, done, length, passAt + within)
      if (bytesRead === 0) throw new Error(`${path} has become shorter`)
      done += bytesRead
    }
    for (let done = own; done < into.length; done *= 2) into.copy(into, done, 0, done)
  }

  return {
    size: head.length + passes * passBytes,
    type: 'audio/wav',
    async read({ start, end }) {
      const bytes = Buffer.alloc(end - start + 1)
      const headed = head.copy(bytes, 0, Math.min(start, head.length))
      const file = await open(path)
      try {
        await fill(file, bytes.subarray(headed), Math.max(0, start - head.length))
      } finally {
        await file.close()
      }
      return bytes
    },
  }
}

function headerFor(format: Buffer, dataBytes: number, frames: number): Buffer {
  const chunk = (id: string, size: number, body: Buffer) => {
    const head = Buffer.alloc(8)
    head.write(id, 'latin1')
    head.writeUInt32LE(size, 4)
    return Buffer.concat([head, body])
  }
  const sizes = Buffer.alloc(LARGE_SIZES_BYTES)
  const rest = Buffer.concat([
    Buffer.from('WAVE'),
    chunk('ds64', sizes.length, sizes),
    chunk('fmt ', format.length, format),
    chunk('data', TOLD_ELSEWHERE, Buffer.alloc(0)),
  ])
  const header = chunk('RF64', TOLD_ELSEWHERE, rest)
  const large = header.subarray(header.indexOf('ds64') + 8)
  large.writeBigUInt64LE(BigInt(rest.length + dataBytes), 0)
  large.writeBigUInt64LE(BigInt(dataBytes), 8)
  large.writeBigUInt64LE(BigInt(frames), 16)
  return header
}
