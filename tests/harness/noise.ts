import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chunk, formatChunk, wavFile } from '../../src/desktop/media/testing/wav'

export const RATE = 48_000
/** Half a step of 16 bits, and what the limiter's arithmetic rounds. */
export const EXACT = 1 / 32_768

/** Noise, all of it or in short hits as a drum machine plays them; the same in each run. */
export function noise(seconds: number, hits: boolean): Buffer {
  const samples = Buffer.alloc(seconds * RATE * 4)
  let random = 1
  for (let frame = 0; frame < seconds * RATE; frame++) {
    random = (random * 48_271) % 2_147_483_647
    const level = hits ? Math.exp(-(frame % (RATE / 4)) / 1500) : 1
    const sample = Math.round((random / 2_147_483_647 - 0.5) * 20_000 * level) || 1
    samples.writeInt16LE(sample, frame * 4)
    samples.writeInt16LE(sample, frame * 4 + 2)
  }
  return wavFile([formatChunk({ rate: RATE }), chunk('data', samples)])
}

const ffmpeg = (input: Buffer, ...args: string[]) =>
  execFileSync('ffmpeg', ['-loglevel', 'error', '-i', '-', ...args, '-'], { input, maxBuffer: 2 ** 28 })

/** The left channel as FFmpeg decodes it. */
export function decoded(file: Buffer): Float32Array {
  const bytes = ffmpeg(file, '-af', 'pan=mono|c0=c0', '-f', 'f32le')
  return new Float32Array(bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.length))
}

/** `rate` as FFmpeg's options say it: constant, or by quality. */
export const mp3 = (wav: Buffer, rate: readonly string[] = ['-b:a', '256k']) =>
  encoded(wav, 'a.mp3', ['-c:a', 'libmp3lame', ...rate])

export const vorbis = (wav: Buffer) => encoded(wav, 'a.ogg', ['-c:a', 'libvorbis', '-q:a', '6'])

export const m4a = (wav: Buffer) => encoded(wav, 'a.m4a', ['-b:a', '256k', '-movflags', '+faststart'])

/** An MP3 as the player makes it to find its places. */
export const seekable = (song: Buffer) =>
  encoded(song, 'a.mp4', ['-c', 'copy', '-movflags', '+empty_moov+delay_moov', '-frag_duration', '2000000'])

function encoded(sound: Buffer, name: string, options: readonly string[]): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'encoded-'))
  try {
    // Only into a real file the encoder writes its own delay.
    ffmpeg(sound, ...options, join(folder, name), '-f', 'null')
    return readFileSync(join(folder, name))
  } finally {
    rmSync(folder, { recursive: true })
  }
}
