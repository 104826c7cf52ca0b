import { access, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../testing/folder'
import { openLibrary } from '../testing/library'
import { damage, fakeTool, ffmpegPath, makeTone } from '../testing/tones'

const deferred = { code: 'preparation_deferred' }

/** FFmpeg that works only once the test opens the gate. */
async function gatedTool() {
  const tool = await fakeTool(
    `touch "$0.runs"; while [ ! -e "$0.go" ]; do sleep 0.05; done; exec ${ffmpegPath} "$@"`,
  )
  return {
    tool,
    running: () => vi.waitFor(() => access(`${tool}.runs`), 10_000),
    open: () => writeFile(`${tool}.go`, ''),
  }
}

test('while music plays, what nobody waits for gives way, and an unchecked card does not wait', async () => {
  const folder = await temporaryFolder()
  const { tool, running, open } = await gatedTool()
  const { library, bringIn } = await openLibrary({ ffmpeg: tool })
  const { checks } = library
  const paths = await Promise.all(
    [0, 1, 2].map((at) => makeTone(join(folder, `${at}.wav`), { frequency: 400 + at })),
  )
  const { files } = await bringIn(...paths)
  const [first, second, third] = files.map(({ id }) => id) as [string, string, string]

  const started = checks.inspectForPage(first, { background: true })
  await running()
  const waiting = checks.inspectForPage(second, { background: true })
  const refused = expect(waiting).rejects.toMatchObject(deferred)
  const wanted = checks.inspectForPage(third, { background: true })
  await vi.waitFor(() => expect(checks.promote(third)).toBe(1), 10_000)
  checks.reportPlayback(true)
  await refused
  await open()
  expect(await started).toMatchObject({ duration: 1 })
  expect(await wanted).toMatchObject({ duration: 1 })
  expect(checks.promote(third)).toBe(0)
  await expect(checks.inspectForPage(second, { background: true })).rejects.toMatchObject(deferred)
  expect(await checks.inspectForPage(second, {})).toMatchObject({ duration: 1 })
})

test('a file that needs a copy is left for later in the background, with its record kept', async () => {
  const { library, bringIn } = await openLibrary()
  const path = await makeTone(join(await temporaryFolder(), 'a.mp3'), { seconds: 30 })
  await damage(path, [0.5], 3000)
  const { id } = await bringIn(path)
  const { checks } = library
  await checks.inspectMediaAsset(id)
  checks.reportPlayback(true)
  await expect(checks.inspectMediaAsset(id, { background: true })).rejects.toMatchObject(deferred)
  expect(await checks.inspectMediaAsset(id)).toMatchObject({ cacheHit: true, needsPreparation: true })
})

test('fine waveforms are kept beside the index, built only on demand, and end when music starts', async () => {
  const { library, folder, bringIn } = await openLibrary()
  const { checks } = library
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.wav')))
  const fine = checks.fineWaveforms
  expect(await fine.get(id)).toBeNull()
  await checks.inspectMediaAsset(id)
  await fine.drain()
  const built = await fine.get(id)
  expect(built).toMatchObject({ v: 1, bins: 44100 })

  await writeFile(join(folder, 'waveform-details', `${id}.json`), '{"half')
  expect(await fine.get(id)).toBeNull()
  checks.reportPlayback(true)
  expect(await fine.get(id, { allowBuild: true })).toBeNull()
  checks.reportPlayback(false)
  expect(await fine.get(id, { allowBuild: true })).toEqual(built)
})

test('a record of an earlier release gets its waveform, unless the file is gone', async () => {
  const { library, bringIn } = await openLibrary()
  const { checks, store } = library
  const { id } = await bringIn(await makeTone(join(await temporaryFolder(), 'a.wav')))
  expect(await checks.waveformDetailFor(id)).toBeNull()
  const { detail } = await checks.inspectMediaAsset(id)
  delete store.entry(id)?.verification?.detail
  expect(await checks.waveformDetailFor(id)).toEqual(detail)
  expect(store.entry(id)?.verification?.detail).toEqual(detail)
  await rm(library.resolve(id)?.path as string)
  await expect(checks.inspectMediaAsset(id)).rejects.toMatchObject({ code: 'missing_media' })
})
