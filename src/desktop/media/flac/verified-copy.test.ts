/*
 * Tests the WAV copy that stands in for a FLAC at playback. `pcmOffset` is tried on WAV files
 * built in memory, where the samples must be the last thing in the file and agree with the source.
 * `verifiedFlacForPlayback` is then run with the real ffmpeg and with scripts that spoil its work,
 * to show that a bad copy is rejected and no temporary file stays behind.
 */
import { createHash } from 'node:crypto'
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { fileIdentity } from '../file-identity'
import type { AudioVerification } from '../store/records'
import { fakeTool, ffmpegPath, makeTone } from '../testing/tones'
import { chunk, formatChunk, wavFile } from '../testing/wav'
import type { FlacFacts } from './stream-info'
import { pcmOffset, verifiedFlacForPlayback } from './verified-copy'

const LARGE = 0xffffffff
/**
 * 100 frames of 2 channels with 2 bytes each.
 */
const PCM = 400
const source: FlacFacts = {
  kind: 'flac',
  startsAt: 0,
  frames: 100,
  sampleRate: 8000,
  channels: 2,
  bitsPerSample: 16,
  md5: createHash('md5').update(Buffer.alloc(PCM)).digest('hex'),
}
const fmt = formatChunk()
const data = chunk('data', PCM)

/**
 * The longer format chunk: the plain fields come first, then the size of the extension, 22, and
 * the number of valid bits. With 24 of these the chunk no longer fits the 16-bit source.
 */
function extensible(validBits: number) {
  const body = Buffer.alloc(40)
  formatChunk({ tag: 0xfffe }).body.copy(body)
  body.writeUInt16LE(22, 16)
  body.writeUInt16LE(validBits, 18)
  Buffer.from('0100000000001000800000aa00389b71', 'hex').copy(body, 24)
  return chunk('fmt ', body)
}

/** The large form, whose sizes stand in a chunk of their own. */
function large(...sizes: [pcm: number][]) {
  // Both the file and its data chunk carry the marker 0xffffffff, so their true sizes must come
  // from `ds64`. Called without a size, this leaves that chunk out.
  const bytes = wavFile([...sizes.map(() => chunk('ds64', 28)), fmt, chunk('data', PCM, LARGE)], {
    container: 'RF64',
    size: LARGE,
  })
  if (sizes.length === 0) return bytes
  // Three 64-bit numbers start at byte 20, after 12 bytes of file header and 8 of chunk header:
  // the size of the file less 8, that of the samples, and the 100 frames.
  for (const [at, size] of [bytes.length - 8, sizes[0]![0], 100].entries()) {
    bytes.writeBigUInt64LE(BigInt(size), 20 + 8 * at)
  }
  return bytes
}

test('a copy holds the samples and nothing else', () => {
  const cases: [string, Buffer, boolean][] = [
    ['plain', wavFile([fmt, data]), true],
    ['room for sizes', wavFile([chunk('JUNK', 28), fmt, data]), true],
    ['extensible', wavFile([extensible(16), data]), true],
    ['large', large([PCM]), true],
    ['extensible with other samples', wavFile([extensible(24), data]), false],
    ['large with another size', large([PCM + 4]), false],
    ['large without sizes', large(), false],
    ['sizes in the small form', wavFile([chunk('ds64', 28), fmt, data]), false],
    ['a list of names', wavFile([fmt, chunk('LIST', 4), data]), false],
    ['one byte more', wavFile([fmt, data, chunk('', 0)]).subarray(0, -7), false],
    ['other format', wavFile([formatChunk({ rate: 8001 }), data]), false],
    ['no samples', wavFile([fmt]), false],
  ]
  for (const [name, bytes, isAccepted] of cases) {
    const finding = () => pcmOffset(bytes, bytes.length, source)
    // An accepted file ends with its 400 bytes of samples, so they start at its length less 400.
    if (isAccepted) expect(finding(), name).toBe(bytes.length - PCM)
    else expect(finding, name).toThrow('兼容副本')
  }
})

test('a copy with one other sample, or of a source that changed, is not kept', async () => {
  const folder = await temporaryFolder()
  const path = await makeTone(join(folder, 'a.flac'))
  const tempRoot = join(folder, 'work')
  // The file is examined anew for every call, so the refusals at the end are not caused by the
  // date that `touching` sets.
  const checked = async () =>
    ({
      ...fileIdentity(await stat(path)),
      duration: 1,
      needsPreparation: false,
      decodeErrorRate: 0.003,
      diagnostics: [{ code: 'flac_pcm_verified_decode_error', checksum: 'md5', frames: 44_100 }],
    }) as AudioVerification
  const copyBy = async (tool: string, more: Partial<AudioVerification> = {}) =>
    verifiedFlacForPlayback(path, { ...(await checked()), ...more }, { ffmpegPath: tool, tempRoot })

  const { path: copy, cleanup } = await copyBy(ffmpegPath)
  // 44_100 frames take at least 88_200 bytes at 16 bits, and the header comes on top.
  expect((await stat(copy)).size).toBeGreaterThan(88_200)
  await cleanup()

  const invalid = { code: 'invalid_audio' }
  const lastArgument = 'for last; do :; done'
  // The shell loop leaves the last argument, the output path, in `last`. ffmpeg does its work,
  // then one byte at 9000 is overwritten while the length stays the same, so the fault lies in the
  // samples alone.
  const louder = await fakeTool(
    `${lastArgument}; ${ffmpegPath} "$@" && printf x | dd of="$last" bs=1 seek=9000 conv=notrunc 2>/dev/null`,
  )
  await expect(copyBy(louder)).rejects.toMatchObject(invalid)
  // The sound is untouched, but a new modification time is enough to make the source count as
  // changed.
  const touching = await fakeTool(`${ffmpegPath} "$@" && touch -d 2001-01-01 '${path}'`)
  await expect(copyBy(touching)).rejects.toMatchObject({ code: 'source_changed' })
  // Each entry takes away one condition for a copy: the diagnosis, the decode errors it explains,
  // the matching duration, or the absence of a header correction.
  const refused: Partial<AudioVerification>[] = [
    { diagnostics: [] },
    { decodeErrorRate: 0 },
    { duration: 2 },
    { flacHeaderCorrection: {} as AudioVerification['flacHeaderCorrection'] },
  ]
  for (const more of refused) await expect(copyBy('/none', more)).rejects.toMatchObject(invalid)
  // Neither the cleaned-up copy nor the failed ones may leave anything here.
  expect(await readdir(tempRoot)).toEqual([])
})
