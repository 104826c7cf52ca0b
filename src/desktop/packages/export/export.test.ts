/*
 * Checks an export from the choice of its target to the finished file. The export runs with real
 * child processes whose script each test writes itself, so that a worker can fail at a chosen
 * moment, and afterwards the output folder is compared with what it held before. The remaining
 * tests cover the steps around it: trimming the show, collecting its media files, proposing a name
 * and asking before a file is replaced.
 */
import { fork } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { song } from '#shared/testing/cards'
import { inThisProcess } from '../../foreign/testing'
import { createFakeHost } from '../../host/fake'
import { temporaryFolder } from '../../testing/folder'
import { packageFileName } from '../package-files'
import { showOf, storedFile } from '../testing/packages'
import { chooseTarget } from './choose-target'
import { type ExportTaskOptions, runShowExportTask } from './export-task'
import { collectProjectMedia } from './media-list'
import { projectForExport } from './projection'

let folder: string
let target: string
// The old package says “yesterday” and a finished worker writes “today”, so the content tells
// whether the target was replaced.
beforeEach(async () => {
  folder = await temporaryFolder()
  await mkdir(join(folder, 'out'))
  target = join(folder, 'out', 'a.ombrix')
  await writeFile(target, 'yesterday')
})

/** Runs an export whose worker does what the script says; `tell` and `on` are its two ends. */
async function run(script: string, change: Partial<ExportTaskOptions> = {}) {
  // The script lies outside `out`, so it doesn't appear among the files left there.
  const worker = join(folder, 'worker.mjs')
  await writeFile(
    worker,
    `import { writeFileSync } from 'node:fs'
    const tell = (message) => process.send(message)
    const on = (type, run) => process.on('message', (message) => message.type === type && run(message))
    const finish = ({ stagingDirectory }) => {
      writeFileSync(stagingDirectory + '/package.ombrix', 'today')
      tell({ type: 'result', result: { bytes: 5, projectCount: 1, trackCount: 0 } })
    }
    ${script}`,
  )
  const outcome = await runShowExportTask({
    foreign: inThisProcess,
    projectJson: '{}',
    targetPath: target,
    mediaRoot: folder,
    mediaEntries: {},
    content: { outputFx: null, schedule: null },
    locale: 'zh',
    // The ipc channel gives the script its `process.send`; without it the worker couldn't report
    // anything.
    launch: () => fork(worker, [], { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] }),
    signal: new AbortController().signal,
    onProgress() {},
    onCommit() {},
    ...change,
  }).catch((error: Error) => error.message)
  // A failure has become its message by now, so the folder can be examined after either outcome.
  // Staging happens beside the target, and a forgotten staging folder would show up in `left`.
  return { outcome, left: await readdir(join(folder, 'out')), package: await readFile(target, 'utf8') }
}

/**
 * The good behaviour at both ends: report ready, and exit with 0 once the result is acknowledged.
 */
const READY = "tell({ type: 'ready' }); on('ack', () => process.exit(0));"

test('the finished package takes the place of the old one', async () => {
  const progress = vi.fn()
  // About 4.5 MB in UTF-8, at three bytes a character, so the text has to survive being sent in
  // pieces.
  const json = JSON.stringify({ text: '演'.repeat(1_500_000) })
  const script = `tell({ type: 'progress', progress: 'too early' }); ${READY}
    let text = ''
    on('text', ({ piece }) => { text += piece })
    on('start', (task) => { tell({ type: 'progress', progress: JSON.parse(text).text.length }); finish(task) })`
  expect(await run(script, { projectJson: json, onProgress: progress })).toEqual({
    outcome: { bytes: 5, projectCount: 1, trackCount: 0 },
    left: ['a.ombrix'],
    package: 'today',
  })
  // The worker sends back the length of the text it put together. The progress from before it was
  // ready is not passed on.
  expect(progress.mock.calls).toEqual([[1_500_000]])
})

// The short limits replace single defaults, which would otherwise take 15 seconds, two hours or 5
// seconds to run out. The last two workers do deliver a result: a bad exit code or a process that
// won't end still spoils the export, because the package is moved only after the run has
// succeeded.
test.each<[string, string, string, ExportTaskOptions['limits']?]>([
  ['never gets ready', 'setInterval(() => {}, 9)', '启动超时', { startupTimeoutMs: 100 }],
  ['never ends its task', `${READY} on('start', () => {})`, '处理超时', { taskTimeoutMs: 100 }],
  ['fails', `${READY} on('start', () => tell({ type: 'failure', message: 'no room' }))`, 'no room'],
  ['fails without words', `${READY} on('start', () => tell({ type: 'failure', message: 7 }))`, '处理失败'],
  ['dies', `${READY} on('start', () => process.exit(0))`, '意外退出'],
  [
    'ends badly',
    "tell({ type: 'ready' }); on('start', finish); on('ack', () => process.exit(3))",
    '意外退出',
  ],
  [
    'can only be killed',
    "process.on('SIGTERM', () => {}); tell({ type: 'ready' }); on('start', finish)",
    '未能结束',
    { exitTimeoutMs: 100 },
  ],
])('a worker that %s leaves the old package and nothing else', async (_, script, message, limits) => {
  const { outcome, ...rest } = await run(script, limits ? { limits } : {})
  expect(outcome).toContain(message)
  expect(rest).toEqual({ left: ['a.ombrix'], package: 'yesterday' })
})

test('a cancelled export ends its worker', async () => {
  const cancel = new AbortController()
  const started = join(folder, 'started')
  const running = run(`${READY} on('start', () => writeFileSync(${JSON.stringify(started)}, ''))`, {
    signal: cancel.signal,
  })
  // Cancelling earlier could hit the check before the worker starts, and the test would no longer
  // prove that a running task is stopped.
  await vi.waitFor(() => expect(existsSync(started)).toBe(true), 10_000)
  cancel.abort()
  expect(await running).toEqual({ outcome: '演出包导出已取消', left: ['a.ombrix'], package: 'yesterday' })
})

test('a show leaves without what only means something on this computer', () => {
  const given = showOf([{ mediaId: 'a'.repeat(64) }], {
    name: '',
    syncMirror: { version: 1, originId: 'o', sourceId: 's' },
  })
  // With a duration of 10, the marker at 3 stays and the one at 12 is cut.
  const card = song('a', {
    ...{ duration: 10, waveformMarkers: [3, 12], status: 'error', error: 'x', monitorOutput: true },
  })
  const project = projectForExport({ ...given, tracks: [card] })
  expect(project.name).toBe('我的演出')
  expect(project).not.toHaveProperty('syncMirror')
  expect(project.tracks[0]).toMatchObject({ status: 'ready', waveformMarkers: [3] })
  for (const field of ['src', 'error', 'monitorOutput']) expect(project.tracks[0]).not.toHaveProperty(field)
})

test('every file that cards play or have played is found once, or named when it is missing', async () => {
  const [a, b] = await Promise.all(
    ['a', 'b'].map((name) => storedFile(folder, `${name}.MP3`, Buffer.from(name))),
  )
  const entry = ({ mediaId, fileName, extension }: typeof a & object) => ({
    [mediaId]: { id: mediaId, storedName: mediaId + extension, sourceName: fileName },
  })
  const show = showOf([a!, a!, b!])
  // The source name ends differently from the stored file, so the stored extension is added:
  // `b.aiff` becomes `b.aiff.mp3`.
  const renamed = entry({ ...b!, fileName: 'b.aiff' })
  // Two cards play a, yet it is listed once.
  const found = await collectProjectMedia([show], folder, { ...entry(a!), ...renamed })
  expect(found.map(({ fileName, extension, size }) => [fileName, extension, size])).toEqual([
    ['a.MP3', '.mp3', 1],
    ['b.aiff.mp3', '.mp3', 1],
  ])
  await expect(collectProjectMedia([show], folder, entry(a!))).rejects.toThrow('show-2')
  // A stored name that leads out of the folder is treated like a missing file.
  const escaping = {
    [b!.mediaId]: { id: b!.mediaId, storedName: `${b!.mediaId}.x/../../y`, sourceName: 'b' },
  }
  await expect(collectProjectMedia([show], folder, { ...entry(a!), ...escaping })).rejects.toThrow('show-2')
  const unconnected = { ...show, tracks: [...show.tracks, song('x', { src: undefined })] }
  await expect(collectProjectMedia([unconnected], folder, { ...entry(a!), ...entry(b!) })).rejects.toThrow(
    '未连接',
  )
})

test.each([
  ['a/b:c', 'a-b-c.ombrix'],
  ['   ', '我的演出.ombrix'],
  ['x'.repeat(100), `${'x'.repeat(80)}.ombrix`],
])('the show %j is proposed as %s', (name, expected) => {
  expect(packageFileName(name)).toBe(expected)
})

test('a completed name that is taken is asked about; “no” leads back to the dialog', async () => {
  const fake = createFakeHost()
  const parent = fake.open({ title: '', width: 1, height: 1, minWidth: 1, minHeight: 1, background: '' })
  const choose = () =>
    chooseTarget(
      { dialogs: fake.host.dialogs, foreign: inThisProcess },
      { parent, fileName: 'a.ombrix', signal: new AbortController().signal },
    )
  const typed = target.replace('.ombrix', '')
  // Both dialogs take their answers from this one queue, in order: the name without extension,
  // button 1 for “no”, then a free name that needs no question.
  fake.choices.push(typed, 1, join(folder, 'new'))
  expect(await choose()).toBe(join(folder, 'new.ombrix'))
  fake.choices.push(typed, 0)
  expect(await choose()).toBe(target)
  // An extension in capitals is accepted as typed, so nothing is completed and no question uses up
  // an answer.
  fake.choices.push(target.replace('ombrix', 'OMBRIX'))
  expect(await choose()).toBe(target.replace('ombrix', 'OMBRIX'))
  // The queue is empty now, which acts as a dismissed dialog.
  expect(await choose()).toBe(null)
})

test('the question whether to replace a file goes with a cancelled export', async () => {
  const fake = createFakeHost()
  const parent = fake.open({ title: '', width: 1, height: 1, minWidth: 1, minHeight: 1, background: '' })
  const canceling = new AbortController()
  const { signal } = canceling
  // This question is answered only by the abort. If the signal weren't handed on to it, the
  // promise would stay open and the test would time out.
  fake.host.dialogs.message = (box) =>
    new Promise((resolve) => {
      // The listener has to be in place before the abort below, as a signal fires only once.
      box.signal?.addEventListener('abort', () => resolve(box.cancel!))
      canceling.abort()
    })
  fake.choices.push(target.replace('.ombrix', ''))
  // The aborted question counts as “no”, so the save dialog is asked again and gives nothing.
  expect(
    await chooseTarget(
      { dialogs: fake.host.dialogs, foreign: inThisProcess },
      { parent, fileName: 'a.ombrix', signal },
    ),
  ).toBe(null)
})
