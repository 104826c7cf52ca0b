/*
 * Renders a two-second sine of 220 Hz through the pitch graph with ffmpeg, closes the loop and
 * measures how smoothly its end runs into its beginning.
 */
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { ffmpegPath } from '../media/testing/tones'
import { temporaryFolder } from '../testing/folder'
import { closeLoop } from './loop-seam'
import { framesOf, pitchGraph } from './pitch-filter'

const run = promisify(execFile)

/** The sharpest bend of a wave around the place where its end meets its beginning. */
function bendAtTurn(samples: Float32Array): number {
  // Puts the end before the beginning, in the order in which a repeating loop plays them.
  const turn = [...samples.slice(-2_000), ...samples.slice(0, 2_000)]
  // The second difference of three neighbours: 0, 1, 2 gives 0, while a jump such as 0, 0, 1 gives
  // 1. After slice(2), `at` points two samples behind `value`.
  const bends = turn.slice(2).map((value, at) => Math.abs(value - 2 * turn[at + 1]! + turn[at]!))
  return Math.max(...bends)
}

test.each([-7, -1, 2, 5, 12])(
  'a loop turns without a tick %i semitones away, and is not silent at its end',
  async (semitones) => {
    const folder = await temporaryFolder()
    const [copy, seam] = [join(folder, 'copy.wav'), join(folder, 'seam')]
    const seconds = 2
    const song = `sine=frequency=220:sample_rate=48000:duration=${seconds}`
    const output = ['-c:a', 'pcm_f32le']
    // One run writes two files: the copy as WAV, and the seam as bare samples without a header.
    await run(ffmpegPath, [
      ...['-loglevel', 'error', '-f', 'lavfi', '-i', song],
      ...['-filter_complex', pitchGraph(semitones, seconds)],
      ...['-map', '[copy]', ...output, '-bitexact', copy, '-map', '[seam]', ...output, '-f', 'f32le', seam],
    ])
    await closeLoop(copy, framesOf(seconds), seam)
    const bytes = await readFile(copy)
    // Counting four bytes per sample from the end skips the header, whatever its length. The new
    // Uint8Array is a copy with a buffer of its own; the buffer behind `bytes` could be larger or
    // start at an offset that does not fit floats.
    const samples = new Float32Array(
      new Uint8Array(bytes.subarray(bytes.length - framesOf(seconds) * 4)).buffer,
    )
    // Without the blend it is 0.1 and more.
    expect(bendAtTurn(samples)).toBeLessThan(0.012)
    // At 48 kHz, 500 samples hold a full period even seven semitones down, where about 147 Hz
    // takes some 327 samples, so a tone that is still sounding must show its peak here.
    expect(Math.max(...samples.slice(-500).map(Math.abs))).toBeGreaterThan(0.11)
  },
)
