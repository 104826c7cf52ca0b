import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openLibrary } from './testing/library'
import { damage, makeTone, type Tone, temporaryFolder } from './testing/tones'

const PICTURE = '-f lavfi -i color=c=black:s=64x64:r=10:d=2 -shortest'

/** What the operator may choose, and how the page plays it: a copy where it can't play the file itself. */
const CASES: { name: string; tone?: Tone; stored: string; copy?: string }[] = [
  { name: 'a.aac', stored: '.aac' },
  { name: 'b.aiff', stored: '.aiff', copy: '.wav' },
  { name: 'c.caf', stored: '.caf', copy: '.wav' },
  { name: 'd.flac', stored: '.flac' },
  { name: 'e.m4a', tone: { output: '-c:a alac' }, stored: '.m4a', copy: '.wav' },
  { name: 'f.mp3', tone: { output: '-q:a 2' }, stored: '.mp3', copy: '.m4a' },
  { name: 'g.opus', stored: '.opus' },
  { name: 'h.wma', stored: '.wma', copy: '.wav' },
  { name: 'i.mp4', tone: { with: PICTURE }, stored: '.m4a' },
  { name: 'j.MKV', tone: { output: '-c:a flac', with: PICTURE }, stored: '.m4a' },
  { name: 'l.wmv', tone: { with: PICTURE }, stored: '.m4a' },
  { name: 'n.ts', tone: { with: PICTURE }, stored: '.m4a' },
  { name: 'o.mpg', tone: { with: `${PICTURE} -r 25` }, stored: '.m4a' },
]

test('every kind of file is stored, plays to its end, and gets a copy where the page needs one', async () => {
  const folder = await temporaryFolder()
  const making = CASES.map(({ name, tone }, at) =>
    makeTone(join(folder, name), { seconds: 2, frequency: 300 + at, ...tone }),
  )
  const { library, bringIn } = await openLibrary()
  const { files, errors } = await bringIn(...(await Promise.all(making)))
  expect(errors).toEqual([])
  expect(files.map(({ extension }) => extension)).toEqual(CASES.map(({ stored }) => stored))
  for (const [at, { id, fileName }] of files.entries()) {
    const { duration, needsSeekIndex } = await library.checks.inspectMediaAsset(id)
    expect(duration, fileName).toBeCloseTo(2, 0)
    expect(needsSeekIndex, fileName).toBe(fileName === 'f.mp3')
    const { copy } = CASES[at] ?? {}
    if (copy) expect((await library.copies.prepare(id)).extension, fileName).toBe(copy)
  }
})

test('damage in the middle never passes as intact, and a little of it can be mended', async () => {
  const folder = await temporaryFolder()
  const { library, bringIn } = await openLibrary()
  const [sparse, dense] = await Promise.all(
    ['sparse.mp3', 'dense.mp3'].map((name) => makeTone(join(folder, name), { seconds: 30 })),
  )
  await damage(sparse as string, [0.5], 3000)
  await damage(dense as string, [0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9], 3000)

  const { id } = await bringIn(sparse as string)
  expect((await library.checks.inspectMediaAsset(id)).needsPreparation).toBe(true)
  const copy = await library.copies.prepare(id)
  expect(copy).toMatchObject({ fileName: 'sparse.wav' })
  expect((await library.checks.inspectMediaAsset(copy.id)).needsPreparation).toBe(false)

  const { id: lost } = await bringIn(dense as string)
  await expect(library.checks.inspectMediaAsset(lost)).rejects.toMatchObject({ code: 'invalid_audio' })
})
