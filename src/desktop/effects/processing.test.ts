/*
 * Runs the whole service on a real media library and mostly with the real FFmpeg, on tones made
 * for each test. Where a test has to steer the tool, a small script takes its place: one that
 * fails at once shows that an answer needed no tool, one that sleeps holds up the line of jobs,
 * and one that touches the source changes it during the work.
 */
import fs, { access, readdir, rm, writeFile } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { queueMediaImport } from '../media/import/import-paths'
import { openLibrary } from '../media/testing/library'
import { fakeTool, ffmpegPath, makeTone, makeTones } from '../media/testing/tones'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { createProAudioService } from './processing'

const storage = new StateStorage({ platform: process.platform, log() {} })

/** The service on a real media library; `ffmpeg` stands for the tool of the service alone. */
async function open({ ffmpeg = ffmpegPath }: { ffmpeg?: string } = {}) {
  const { library, folder, bringIn } = await openLibrary()
  const cacheRoot = join(folder, 'pro-audio')
  // Several services can share this library and cache folder, each with its own tool, line of jobs
  // and remembered channel scans. So one can be asked for what another has left behind.
  const service = (tool: string) =>
    createProAudioService({
      ffmpegPath: tool,
      cacheRoot,
      resolveMedia: (id) => library.resolve(id),
      inspectMediaAsset: (id) => library.checks.inspectMediaAsset(id),
      importAudioPaths: (paths, options) => queueMediaImport(library.tools, paths, undefined, options),
      writeAtomic: (file, text) => storage.writeAtomic(file, text),
    })
  return { library, cacheRoot, bringIn, service, audio: service(ffmpeg) }
}

/** Every file that is opened until the test ends. */
function watchOpens(): string[] {
  const opened: string[] = []
  const { open } = fs
  onTestFinished(() => {
    fs.open = open
    syncBuiltinESMExports()
  })
  fs.open = (path, ...rest) => {
    opened.push(String(path))
    return open(path, ...rest)
  }
  // Carries the replaced function over to modules that import `open` by name. Without it they
  // would go on calling the old one, and the list would miss their files.
  syncBuiltinESMExports()
  return opened
}

test('a copy in another pitch is new media of the same length, and is found again', async () => {
  const { library, cacheRoot, bringIn, audio, service } = await open()
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), '歌.mp3'), { seconds: 2 }))
  const { duration } = await library.checks.inspectMediaAsset(id)
  const copy = await audio.prepare(id, { pitchSemitones: 3 })
  expect(copy).toMatchObject({ duration, targetLufs: null, pitchSemitones: 3, cacheHit: false })
  expect(copy.file.id).not.toBe(id)
  // Four digits allow a difference below 0.00005 s, which is 2.4 frames at 48,000 Hz.
  expect((await library.checks.inspectMediaAsset(copy.file.id)).duration).toBeCloseTo(duration, 4)
  // The record alone is left: its name is a SHA-256 in hex, and the work folder is gone.
  expect(await readdir(cacheRoot)).toEqual([expect.stringMatching(/^[0-9a-f]{64}\.json$/)])

  const opened = watchOpens()
  // This tool can only fail, so the answer below has to come from the record.
  const withoutTool = service(await fakeTool('exit 9'))
  const again = { file: { id: copy.file.id }, integratedLufs: copy.integratedLufs, cacheHit: true }
  expect(await withoutTool.prepare(id, { pitchSemitones: 3 })).toMatchObject(again)
  expect(opened.filter((path) => path.endsWith('.wav'))).toEqual([])
  // Another pitch is another key, so the tool is really started here and its exit code becomes the
  // error.
  await expect(withoutTool.prepare(id, { pitchSemitones: 4 })).rejects.toThrow('音频处理失败')

  // A copy that is gone, or damaged, is made again.
  const { path } = library.resolve(copy.file.id) as { path: string }
  // Both harms have to end in a new render. `again` still holds the first id and loudness, so the
  // new copy has to come out as the same media.
  for (const harm of [() => rm(path), () => writeFile(path, 'x')]) {
    await harm()
    expect(await audio.prepare(id, { pitchSemitones: 3 })).toMatchObject({ ...again, cacheHit: false })
  }
  // Without options the pitch is 0: the source itself comes back, and counts as a hit though
  // nothing was recorded.
  expect(await audio.prepare(id)).toMatchObject({ file: { id }, pitchSemitones: 0, cacheHit: true })
})

test('sound on one side alone is told from silence, a trace and mono', async () => {
  const { bringIn, audio } = await open()
  const folder = await temporaryFolder()
  // The gains lie on both sides of what counts as sound: 0.001 is 60 dB down and passes for a
  // trace, 0.05 is about 26 dB down and makes the file a true stereo one.
  const pans = {
    'left.mp3': '-af pan=stereo|c0=c0|c1=0*c0',
    'right.wav': '-af pan=stereo|c0=0.001*c0|c1=c0',
    'quiet-right.wav': '-af pan=stereo|c0=c0|c1=0.05*c0',
    'silent.wav': '-af pan=stereo|c0=0*c0|c1=0*c0',
    'mono.wav': '-ac 1',
    'surround.flac': '-af pan=5.1|c0=c0',
  }
  const modes: string[] = []
  for (const path of await makeTones(folder, pans)) {
    const { id } = await bringIn(path)
    modes.push((await audio.analyzeChannels(id)).channelMode)
  }
  // In the order of `pans`. The surround file has sound in its first channel alone and still stays
  // as it is.
  expect(modes).toEqual(['left-to-both', 'right-to-both', 'original', 'original', 'original', 'original'])
})

test('loudness is what the meter says, and nothing where there is nothing to measure', async () => {
  const { bringIn, audio } = await open()
  const folder = await temporaryFolder()
  const [tone, silence] = await makeTones(folder, { 'tone.wav': '-ac 2', 'silence.wav': '-af volume=0' })
  // Shorter than the 400 ms block of the loudness measurement, so its gates leave nothing over.
  const short = await makeTone(join(folder, 'short.wav'), { seconds: 0.3 })
  const measured = await audio.analyze((await bringIn(tone!)).id)
  expect(measured.integratedLufs).toBeCloseTo(-21.7, 0)
  expect(measured.truePeakDb).toBeCloseTo(-21.1, 0)
  expect(await audio.analyze((await bringIn(silence!)).id)).toMatchObject({
    integratedLufs: null,
    truePeakDb: null,
  })
  const { integratedLufs, truePeakDb } = await audio.analyze((await bringIn(short)).id)
  // The short tone has no loudness but keeps its peak, unlike silence, whose peak is minus
  // infinity and is read as null.
  expect([integratedLufs, truePeakDb]).toEqual([null, expect.any(Number)])
})

test('jobs wait in one line; each can be cancelled, and leaves nothing behind', async () => {
  // Only the render has pcm_f32le among its arguments and falls asleep; measurements go through to
  // the real FFmpeg. The `.runs` file tells that the render has begun, and `exec` puts `sleep` in
  // the place of the shell, so that ending the process ends it too.
  const tool = await fakeTool(
    `case "$*" in *pcm_f32le*) touch "$0.runs"; exec sleep 30;; esac; exec ${ffmpegPath} "$@"`,
  )
  const { bringIn, cacheRoot, audio } = await open({ ffmpeg: tool })
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.wav')))
  const running = audio.prepare(id, { pitchSemitones: 1, jobId: 'running' })
  const waiting = audio.analyze(id, { jobId: 'waiting' })
  const next = audio.analyze(id, { jobId: 'not a name' })
  await expect(audio.analyze(id, { jobId: 'waiting' })).rejects.toThrow('同一个音频处理任务正在进行')
  // Settings are checked before the job joins the line, so this fails at once though another job
  // is still running.
  await expect(audio.prepare(id, { pitchSemitones: 2.5 })).rejects.toThrow('变调范围')

  expect(audio.cancel('waiting')).toBe(true)
  await expect(waiting).rejects.toThrow('已取消音频处理')
  // The measurement comes first; waiting for the file makes sure that the cancel hits the render,
  // with its work folder already there.
  await vi.waitFor(() => access(`${tool}.runs`), 10_000)
  expect(audio.cancel('running')).toBe(true)
  await expect(running).rejects.toThrow('已取消音频处理')
  expect(await next).toMatchObject({ integratedLufs: expect.any(Number) })
  expect(audio.cancel('running')).toBe(false)
  expect(audio.active).toBe(false)
  // Asked repeatedly, as the folder may outlast the rejection for a moment. Empty also means that
  // the cancelled job wrote no record.
  await vi.waitFor(async () => expect(await readdir(cacheRoot)).toEqual([]), 10_000)

  audio.dispose()
  await expect(audio.analyze(id)).rejects.toThrow('音频处理组件已关闭')
})

test('a source that changes under a job, and a tool that is not there, are told in words', async () => {
  const { library, bringIn, service } = await open()
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.wav')))
  const { path } = library.resolve(id) as { path: string }
  // The script touches the source after its fingerprint was taken and before FFmpeg reads it. The
  // content stays the same; the new file time is enough to be noticed.
  const touching = service(await fakeTool(`touch '${path}'; exec ${ffmpegPath} "$@"`))
  await expect(touching.analyze(id)).rejects.toThrow('处理期间原始素材发生变化，请重试')
  await expect(service('/nowhere/ffmpeg').analyze(id)).rejects.toThrow('音频处理组件无法启动')
  // Well formed as an id but unknown to the library, so it passes the first check and fails at the
  // lookup.
  await expect(service(ffmpegPath).analyze('f'.repeat(64))).rejects.toThrow('素材未连接，请重新导入')
})
