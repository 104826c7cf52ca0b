import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { recordingHeader } from '../../src/desktop/recording/capture/header'

const FORMAT = { rate: 48_000, channels: 2 }
const SECONDS = 24

/** A recording that waits to be cut: sentences with breaths between them. */
export async function writeDemoRecording(folder: string): Promise<void> {
  const frames = SECONDS * FORMAT.rate
  const samples = new Float32Array(frames * FORMAT.channels)
  for (let at = 0; at < samples.length; at++) {
    const seconds = at / FORMAT.channels / FORMAT.rate
    const sentence = Math.max(0, Math.sin(seconds * 1.1)) ** 0.5
    const syllables = 0.55 + 0.45 * Math.sin(seconds * 19) * Math.sin(seconds * 7)
    samples[at] = 0.7 * sentence * syllables * Math.sin(seconds * 1_400)
  }
  const draft = join(folder, 'recording-drafts', 'd'.repeat(64))
  await mkdir(draft, { recursive: true })
  const header = recordingHeader({ ...FORMAT, frames })
  await writeFile(join(draft, 'take.wav'), Buffer.concat([header, Buffer.from(samples.buffer)]))
}
