import { access, readFile, rm, truncate, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { PersistedState, Track } from '#shared/show/records'
import { temporaryFolder } from '../../testing/folder'
import { openLibrary } from '../testing/library'
import { fakeTool, ffmpegPath, makeTone } from '../testing/tones'
import { correctFlacForPlayback } from './producers'

test('a copy is found again until its source is touched, and made again when it is damaged', async () => {
  const { library, folder, bringIn } = await openLibrary()
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), '歌.aiff')))
  const [copy, shared] = await Promise.all([library.copies.prepare(id), library.copies.prepare(id)])
  expect(copy).toMatchObject({ fileName: '歌.wav', extension: '.wav' })
  expect(shared).toBe(copy)

  const next = await openLibrary({ project: folder, ffmpeg: await fakeTool('exit 9') })
  expect(await next.library.copies.prepare(id)).toEqual(copy)

  const { path } = library.resolve(copy.id) as { path: string }
  const whole = await readFile(path)
  await truncate(path, 1000)
  expect(await library.copies.prepare(id)).toMatchObject({ id: copy.id })
  expect(await readFile(path)).toEqual(whole)

  await utimes(library.resolve(id)?.path as string, 1, 1)
  await rm(path)
  expect((await library.copies.prepare(id)).id).toBe(copy.id)
})

test('an MP3 whose frames find no container is decoded instead', async () => {
  const tool = await fakeTool(`case "$*" in *delay_moov*) exit 1;; esac; exec ${ffmpegPath} "$@"`)
  const { library, bringIn } = await openLibrary({ ffmpeg: tool })
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.mp3')))
  const copy = await library.copies.prepare(id)
  expect(copy.extension).toBe('.wav')
  expect(library.store.entry(id)?.playbackFingerprint).toMatch(/:seekable$/)
  expect(await library.copies.prepare(id)).toMatchObject({ id: copy.id })
})

test('the copy of a song is an MP3 on every computer, and repeats without the silence of its encoder', async () => {
  const one = await openLibrary()
  const song = await makeTone(join(await temporaryFolder(), 'a.mp3'), { output: '-q:a 2' })
  const { id } = await one.bringIn(song)
  const copy = await one.library.copies.prepare(id)
  const { path } = one.library.resolve(copy.id) as { path: string }

  const { library, bringIn } = await openLibrary()
  await bringIn(path, song)
  expect(await library.checks.inspectMediaAsset(copy.id)).toMatchObject({ formatLabel: 'MP3' })
  expect(await library.loopSounds.prepare(copy.id, id)).toMatchObject({ frames: 44_100, seekLag: 0 })
  const film = await bringIn(await makeTone(join(await temporaryFolder(), 'b.m4a')))
  expect(await library.checks.inspectMediaAsset(film.id)).toMatchObject({ formatLabel: 'M4A' })
})

test('Vorbis that an earlier release has checked is found out, and gets its copy', async () => {
  const { library, bringIn } = await openLibrary()
  const song = await makeTone(join(await temporaryFolder(), 'a.ogg'), { output: '-c:a libvorbis' })
  const { id } = await bringIn(song)
  const { duration } = await library.checks.inspectMediaAsset(id)
  delete library.store.entry(id)?.verification?.vorbis
  expect(await library.checks.inspectMediaAsset(id)).toMatchObject({ cacheHit: true, needsSeekIndex: true })
  const copy = await library.copies.prepare(id)
  expect(copy.fileName).toBe('a.flac')
  expect(await library.checks.inspectMediaAsset(copy.id)).toMatchObject({ needsSeekIndex: false, duration })
})

test('a close and a cancellation stop a long conversion at once, and leave no trace', async () => {
  const tool = await fakeTool(
    `case "$*" in *pcm_f32le*) [ -e "$0.go" ] || { touch "$0.runs"; exec sleep 30; };; esac; exec ${ffmpegPath} "$@"`,
  )
  const { library, bringIn } = await openLibrary({ ffmpeg: tool })
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.aiff')))
  const preparing = library.copies.prepare(id)
  const refused = expect(preparing).rejects.toMatchObject({ code: 'preparation_deferred' })
  await vi.waitFor(() => access(`${tool}.runs`), 10_000)
  await library.endForClose()
  await refused
  expect(library.store.queue.idle).toBe(true)

  await rm(`${tool}.runs`)
  library.sessions.begin('session-1')
  const inSession = library.sessions.run('session-1', (signal) => library.copies.prepare(id, { signal }))
  const canceled = expect(inSession).rejects.toMatchObject({ code: 'import_canceled' })
  await vi.waitFor(() => access(`${tool}.runs`), 10_000)
  expect(await library.sessions.cancel('session-1')).toEqual({ safeToContinue: true })
  await canceled

  await writeFile(`${tool}.go`, '')
  expect(await library.copies.prepare(id)).toMatchObject({ extension: '.wav' })
})

test('a corrected FLAC differs in its number of samples alone', async () => {
  const folder = await temporaryFolder()
  const source = await makeTone(join(folder, 'a.flac'))
  const bytes = await readFile(source)
  const declare = (frames: number) => {
    const copy = Buffer.from(bytes)
    copy.writeUInt8((copy.readUInt8(21) & 0xf0) | Math.floor(frames / 2 ** 32), 21)
    copy.writeUInt32BE(frames % 2 ** 32, 22)
    return copy
  }
  const declaredFrames = 2 ** 32 + 5
  await writeFile(source, declare(declaredFrames))
  const correct = (actualFrames: number, declared = declaredFrames) =>
    correctFlacForPlayback(source, {
      tempRoot: folder,
      correction: { actualFrames, declaredFrames: declared },
    })
  const { path } = await correct(2 ** 32 - 1)
  expect(await readFile(path)).toEqual(declare(2 ** 32 - 1))
  await expect(correct(5, 6)).rejects.toMatchObject({ code: 'source_changed' })
  await expect(correct(6, 6)).rejects.toMatchObject({ code: 'invalid_audio' })
})

test('a card on a copy finds its own file again, but only along links that can be proven', async () => {
  const { library, bringIn } = await openLibrary()
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.mp3')))
  const copy = await library.copies.prepare(id)
  const card = { id: '1', mediaId: copy.id } as Track
  const others = [
    { ...card, kind: 'note' },
    { ...card, pitchSemitones: 3 },
    { ...card, originalMediaId: 'x' },
    { ...card, mediaId: id },
  ] as Track[]
  const saved = { projects: [{ tracks: [card, ...others] }, { tracks: others }] } as unknown as PersistedState
  const repaired = await library.recoverOrigins(saved)
  const [first, second] = repaired.projects
  expect(first?.tracks).toEqual([{ ...card, originalMediaId: id, originalSrc: `/media/${id}` }, ...others])
  expect(second).toBe(saved.projects[1])

  const { files } = library.store
  const source = files[id] as NonNullable<(typeof files)[string]>
  const copied = files[copy.id] as typeof source
  const fingerprint = source.playbackFingerprint as string
  const doubts: [() => void, () => void][] = [
    [
      () => (source.playbackFingerprint = `${fingerprint}x`),
      () => (source.playbackFingerprint = fingerprint),
    ],
    [() => (files['f'.repeat(64)] = { ...source, id: 'f'.repeat(64) }), () => delete files['f'.repeat(64)]],
    [
      () => Object.assign(copied, { playbackId: id, playbackFingerprint: fingerprint }),
      () => delete copied.playbackId,
    ],
  ]
  for (const [raise, settle] of doubts) {
    raise()
    expect(await library.recoverOrigins(saved)).toBe(saved)
    settle()
  }
  expect(await library.recoverOrigins(saved)).not.toBe(saved)
})
