import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chunk, formatChunk, wavFile } from '../../src/desktop/media/testing/wav'

const SECONDS = 30
const RATE = 8000

/** A folder of songs, "1.wav" and so on, each with a pitch of its own: equal bytes would be one stored file. */
export async function makeSongs(folder: string, count: number): Promise<string> {
  await mkdir(folder, { recursive: true })
  for (let song = 1; song <= count; song++) await writeFile(join(folder, `${song}.wav`), tone(200 + song))
  return folder
}

function tone(hertz: number): Buffer {
  const samples = Buffer.alloc(SECONDS * RATE * 2)
  for (let at = 0; at < SECONDS * RATE; at++) {
    const level = Math.sin((at / (SECONDS * RATE)) * Math.PI) * 20_000
    samples.writeInt16LE(Math.round(Math.sin((at * hertz * 2 * Math.PI) / RATE) * level), at * 2)
  }
  return wavFile([formatChunk({ channels: 1, rate: RATE }), chunk('data', samples)])
}
