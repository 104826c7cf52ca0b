import { access, open, readdir, readFile, stat, truncate, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { openLibrary } from '../testing/library'
import { fakeTool, ffmpegPath, makeTone, makeTones } from '../testing/tones'

test('a copy is made once, and again when it or its medium has changed', async () => {
  const { library, folder, bringIn } = await openLibrary()
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.mp3')))
  const sound = { sampleRate: 44_100, frames: 44_100, seekLag: 1105 }
  expect(await library.loopSounds.samples(id)).toBeNull()
  expect(await Promise.all([library.loopSounds.prepare(id), library.loopSounds.prepare(id)])).toEqual([
    sound,
    sound,
  ])

  const next = await openLibrary({ project: folder, ffmpeg: await fakeTool('exit 9') })
  expect(await next.library.loopSounds.prepare(id)).toEqual(sound)
  const copy = join(folder, 'loop-sounds', `${id}.wav`)
  const { size } = await stat(copy)
  await truncate(copy, 1000)
  const afterCrash = await openLibrary({ project: folder })
  expect(await afterCrash.library.loopSounds.prepare(id)).toEqual(sound)
  expect((await stat(copy)).size).toBe(size)

  await utimes(library.resolve(id)!.path, 1, 1)
  expect(await next.library.loopSounds.prepare(id)).toBeNull()
})

test('a copy is on the disk before the note that vouches for it', async () => {
  const { library, folder, bringIn } = await openLibrary()
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.mp3')))
  const handle = await open(folder)
  const flush = vi.spyOn(Object.getPrototypeOf(handle), 'datasync').mockImplementation(async () => {
    expect(await readdir(join(folder, 'loop-sounds'))).toEqual([])
  })
  await handle.close()
  expect(await library.loopSounds.prepare(id)).not.toBeNull()
  expect(flush).toHaveBeenCalledOnce()
  flush.mockRestore()
})

test('what an encoder puts before and behind the music is no part of a loop', async () => {
  const { library, bringIn } = await openLibrary()
  const folder = await temporaryFolder()
  const counts = 'iTunSMPB 00000000 00000400 00000000 000000000000D4A9'
  const output = `-map_metadata -1 -metadata comment=${counts.replaceAll(' ', '_')}`
  const paths = await makeTones(folder, { 'a.m4a': '', 'b.mp3': '', 'c.m4a': output }, { seconds: 1.2345 })
  // Older files of Apple's have no edit list, and count in a text.
  const old = (await readFile(paths[2]!, 'latin1')).replace('edts', 'free').replace('\xa9cmt', '----')
  await writeFile(paths[2]!, old.replace(counts.replaceAll(' ', '_'), counts), 'latin1')
  for (const path of paths) {
    const { id } = await bringIn(path)
    expect(await library.loopSounds.prepare(id), path).toMatchObject({ frames: 54_441 })
  }
})

test('a WAV file needs no copy', async () => {
  const { library, folder, bringIn } = await openLibrary({ ffmpeg: await fakeTool('exit 9') })
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.wav')))
  expect(await library.loopSounds.prepare(id)).toMatchObject({ frames: 44_100, seekLag: 0 })
  expect(await readdir(folder)).not.toContain('loop-sounds')
})

test('a start keeps what was used last, and a copy goes with its medium', async () => {
  const { library, folder, bringIn } = await openLibrary()
  const songs = await temporaryFolder()
  const ids: string[] = []
  for (const path of await makeTones(songs, { 'a.ogg': '', 'b.flac': '', 'c.flac': '-ac 2' })) {
    ids.push((await bringIn(path)).id)
  }
  for (const id of ids) await library.loopSounds.prepare(id)
  const [old, used, gone] = ids
  const sounds = join(folder, 'loop-sounds')
  await utimes(join(sounds, `${old}.json`), 1, 1)
  await writeFile(join(sounds, `${'f'.repeat(64)}.wav`), 'half written')
  const sizes = await Promise.all(
    [used, gone].map(async (id) => (await stat(join(sounds, `${id}.wav`))).size),
  )
  await library.loopSounds.trim(sizes[0]! + sizes[1]!)
  await library.loopSounds.remove(gone!)
  expect((await readdir(sounds)).sort()).toEqual([`${used}.json`, `${used}.wav`])
})

test('a close ends a long decode at once, and the collector keeps away from a running one', async () => {
  const tool = await fakeTool(
    `case "$*" in *pcm_f32le*) touch "$0.runs"; exec sleep 30;; esac; exec ${ffmpegPath} "$@"`,
  )
  const { library, bringIn } = await openLibrary({ ffmpeg: tool })
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.mp3')))
  const preparing = library.loopSounds.prepare(id)
  await vi.waitFor(() => access(`${tool}.runs`), 10_000)
  expect(await library.collector.collect(new Set())).toMatchObject({ busy: true })
  await library.endForClose()
  await library.loopSounds.drain()
  expect([await preparing, library.loopSounds.idle]).toEqual([null, true])
})
