/*
 * Takes real files through the desktop interface of the page, from import and check to playing,
 * and looks at what is left after a kill or a close. Each test opens a player of its own, which is
 * ended after it, while the music folder is shared. The helper for dropping keeps the page from
 * importing by itself and goes through the session by hand; the one for playing then takes an id
 * from that result and reports either a duration or the reason for a failure.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { behindTag, overstated } from '../../src/desktop/media/testing/flac'
import { makeTone } from '../../src/desktop/media/testing/tones'
import type { AudioImportProgress, AudioImportResult } from '../../src/shared/media/records'
import { chooseFiles, dropFiles } from '../harness/files'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'

/**
 * Extends the type of the window for the callbacks that run in the page. The value exists only
 * after importDropped has set it, and a newly opened player starts without it.
 */
declare global {
  interface Window {
    /** What this test has seen in the page. */
    seen: { progress: AudioImportProgress[]; dropped: number }
  }
}

let music: string
let app: PlayerApp
beforeAll(async () => {
  music = await mkdtemp(join(tmpdir(), 'music-'))
})
afterAll(() => rm(music, { recursive: true, force: true }))
afterEach(() => app?.end())

/**
 * Callbacks in the page don't see this module, so the id is passed in as an argument. The last
 * test writes the same text out in its callback and must follow a change here.
 */
const SESSION = 'test-session'

/** Drops these on the window, and gives the page their handles through the import of a session. */
async function importDropped(...paths: string[]): Promise<AudioImportResult> {
  await app.page.evaluate(() => {
    window.seen = { progress: [], dropped: 0 }
    window.ombrixDesktop?.onAudioImportProgress((progress) => window.seen.progress.push(progress))
    // The page would import the drop by itself.
    const keepFromPage = (event: Event) => {
      // A page has to cancel dragover, or the browser won't deliver the drop. Caught on the window
      // in the capture phase, the event then goes no further to the elements below.
      event.preventDefault()
      event.stopPropagation()
      if (event.type === 'drop') window.seen.dropped += 1
    }
    for (const type of ['dragenter', 'dragover', 'drop']) window.addEventListener(type, keepFromPage, true)
  })
  // Drops again until the page has counted one. The count starts at 0, which reads as not yet.
  await until('the drop', async () => {
    await dropFiles(app.page, paths)
    return app.page.evaluate(() => window.seen.dropped)
  })
  // The order matters: the session is begun first, then the handles of the drop are taken, turned
  // into roots and imported under the same id. Failures come back as values with an error, so they
  // are thrown here to fail the test.
  return app.page.evaluate(async (importRequestId) => {
    const desktop = window.ombrixDesktop!
    await desktop.beginAudioImport({ requestId: importRequestId })
    const handles = await desktop.takeDroppedFiles()
    const roots = await desktop.inspectAudioImportPaths(handles, { importRequestId })
    if ('error' in roots) throw new Error(roots.error.message)
    const answer = await desktop.importAudioPaths(
      roots.map(({ path }) => path),
      { importRequestId },
    )
    if ('error' in answer) throw new Error(answer.error.message)
    return answer
  }, SESSION)
}

/** How a file plays in the page, after its check and with the copy that it may need. */
const play = (id: string) =>
  app.page.evaluate(async (mediaId) => {
    const desktop = window.ombrixDesktop!
    const asset = await desktop.inspectAudioAsset(mediaId)
    // A failed check is returned as text, not thrown, so the reason can stand in the table of
    // expected results.
    if ('error' in asset) return asset.error.message
    // Jumps to second 1 and waits until playback has passed 1.1, which proves that the file can be
    // sought and goes on from there. Sound that stands still keeps the loop running into the
    // timeout of the test. A duration of 3.02 gives '3 s'.
    const hears = async (address: string) => {
      const audio = new Audio(address)
      await audio.play()
      audio.currentTime = 1
      while (audio.currentTime < 1.1) await new Promise(requestAnimationFrame)
      audio.pause()
      return `${audio.duration.toFixed(0)} s`
    }
    // True when the check asks for a copy or a seek index, and then the file's own address isn't
    // tried. A file that fails at its own address gives null as well, and both cases go on to the
    // copy below.
    const direct = asset.needsPreparation || asset.needsSeekIndex
    const own = direct ? null : await hears(`/media/${mediaId}`).catch(() => null)
    if (own) return own
    const copy = await desktop.prepareAudioPlayback(mediaId)
    return 'error' in copy ? copy.error.message : `${await hears(copy.url)} as ${copy.extension}`
  }, id)

test('a dropped folder of all kinds of music ends up playable, or with the reason why not', async () => {
  const folder = join(music, 'all')
  await mkdir(join(folder, 'nested'), { recursive: true })
  const tone = (name: string, output = '') => makeTone(join(folder, name), { seconds: 3, output })
  // Makes a FLAC, hands its bytes to the change and writes the result over it.
  const changed = async (name: string, change: (bytes: Buffer) => Buffer) => {
    const path = await tone(name, '-sample_fmt s32')
    await writeFile(path, change(await readFile(path)))
  }
  await Promise.all([
    tone('1.wav', '-c:a pcm_s24le'),
    tone('2.mp3', '-q:a 2'),
    tone('3.aiff'),
    tone('4.m4a', '-c:a alac'),
    tone('nested/5.wma'),
    tone('nested/6.mp4', '-f mp4'),
    writeFile(join(folder, '7.mp3'), 'no music at all'),
    changed('8.flac', overstated),
    changed('9.flac', behindTag),
    writeFile(join(folder, 'notes.txt'), 'notes'),
  ])
  app = await PlayerApp.open()
  // The text file shows up neither as an error nor among the files, while the MP3 without music is
  // accepted here and only fails in its check.
  const { files, errors } = await importDropped(folder)
  expect(errors).toEqual([])
  const played: Record<string, string> = {}
  for (const { id, fileName } of files) played[fileName] = await play(id)
  // A bare '3 s' means that the file itself played; an extension behind it means that a copy was
  // needed. The MP4 comes in under the name 6.m4a.
  expect(played).toEqual({
    '1.wav': '3 s',
    '2.mp3': '3 s as .m4a',
    '3.aiff': '3 s as .wav',
    '4.m4a': '3 s as .wav',
    '5.wma': '3 s as .wav',
    '6.m4a': '3 s',
    '7.mp3': '无法完整解码此音频，请检查文件是否损坏或编码不受支持',
    '8.flac': '3 s as .flac',
    '9.flac': '3 s',
  })
})

test('files are picked in the browser’s own dialog where no other is installed', async () => {
  const song = await makeTone(join(music, 'picked.wav'))
  // With an empty PATH the player finds no program that could show a file dialog.
  app = await PlayerApp.open({ environment: { PATH: '' } })
  // Not awaited yet, since the answer comes only after the file is picked below.
  const answer = app.page.evaluate(() => window.ombrixDesktop!.selectAudioFiles())
  const menu = await app.window('选择音乐文件')
  await chooseFiles(app.page, [song], () => menu.getByText('选择音乐文件').click())
  expect(await answer).toMatchObject({ canceled: false, files: [{ fileName: 'picked.wav' }] })
})

test('a player killed in the middle of an import has every finished song, and no litter', async () => {
  const folder = join(music, 'many')
  await mkdir(folder)
  // The frequencies run from 300 to 307, so no two songs have the same content.
  await Promise.all(
    Array.from({ length: 8 }, (_, at) =>
      makeTone(join(folder, `${at}.wav`), { seconds: 600, frequency: 300 + at }),
    ),
  )
  app = await PlayerApp.open()
  // The kill takes the page away under this call. The catch turns the rejection into null, so it
  // can't fail the test on its own.
  const importing = importDropped(folder).catch(() => null)
  const media = join(app.folder, 'media')
  const stored = async () => (await readdir(media)).filter((name) => name.endsWith('.wav'))
  await until('some files', async () => (await stored()).length > 2)
  await app.kill()
  await importing
  // Read while the player is dead, so the list can't grow any more.
  const finished = await stored()

  await app.open()
  // Compares the whole folder, not just the WAV files, so any half-written file left after the new
  // start would show. Both lists are sorted because readdir promises no order.
  expect((await readdir(media)).sort()).toEqual(finished.sort())
  expect((await importDropped(folder)).files).toHaveLength(8)
  expect(await app.page.evaluate(() => window.seen.progress.some(({ bytes }) => bytes! > 0))).toBe(true)
  // Ten minutes of tone have to exceed 50 MB, which a song broken off early would not.
  for (const name of finished) expect((await stat(join(media, name))).size).toBeGreaterThan(5e7)
})

test('closing the window ends a long conversion, and no FFmpeg is left', async () => {
  const long = await makeTone(join(music, 'long.aiff'), { seconds: 3600, output: '-ac 2' })
  app = await PlayerApp.open()
  const { files } = await importDropped(long)
  // The block body returns nothing, so the call comes back while the conversion is still running.
  // The session is finished first.
  await app.page.evaluate((id) => {
    window.ombrixDesktop!.finishAudioImport('test-session')
    window.ombrixDesktop!.prepareAudioPlayback(id)
  }, files[0]!.id)
  // A conversion is known by the folder in its command line, the same one that must be empty at
  // the end.
  const working = async () => (await app.leftProcesses()).some((line) => line.includes('audio-recovery'))
  await until('the conversion', working)
  await app.quit()
  expect(await app.leftProcesses()).toEqual([])
  expect(await readdir(join(app.folder, 'audio-recovery'))).toEqual([])
})
