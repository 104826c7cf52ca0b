import { spawn } from 'node:child_process'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { noDiskSpace } from '../system/disk-budget'
import { recordingHeader } from './capture/header'
import { RecordingCard, type RecordingCardOptions } from './recording-card'
import { RecordingGuard } from './windows/guard'

let root: string
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'drafts-'))
})
afterEach(() => rm(root, { recursive: true, force: true }))

/**
 * Writes ten frames and then does what its second name says; "stop" ends it as it should. One that is "choosy" records
 * nothing but whole outputs.
 */
const FAKE = `
const { writeFileSync, appendFileSync } = require('node:fs')
const [path, kind] = process.argv.slice(1)
const say = (event) => console.log(JSON.stringify(event))
if (kind === 'choosy' && !path.includes('endpoint')) {
  say({ event: 'failure', message: '不行' })
  process.exit(1)
}
writeFileSync(path, Buffer.from('${recordingHeader({ frames: 0, rate: 8_000, channels: 1 }).toString('hex')}', 'hex'))
if (kind === 'mute') { process.on('SIGTERM', () => {}); setInterval(() => {}, 1e3) }
else {
  say({ event: 'started', rate: 8000, channels: 1, device: '大厅' })
  appendFileSync(path, Buffer.from(new Float32Array(10).fill(0.5).buffer))
  say({ event: 'meter', seconds: 0.00125, peak: 9, tail: [0.5] })
  if (kind === 'dies') setTimeout(() => process.exit(1), 20)
  process.stdin.on('end', () => {
    say({ event: 'capture-stopped' })
    say({ event: 'finished', reason: 'stopped', peak: kind === 'silent' ? 0 : 0.5, waveform: [0.5] })
    process.exit()
  }).resume()
}`

function create(options: Partial<RecordingCardOptions> = {}) {
  const card = new RecordingCard({
    root,
    unsupported: () => null,
    listDevices: async () => [],
    launch: (path, kind) => spawn(process.execPath, ['-e', FAKE, path, kind], { stdio: 'pipe' }),
    notify: () => {},
    log: () => {},
    requireSpace: async () => {},
    ...options,
  })
  const until = (state: string) =>
    vi.waitFor(() => expect(card.status?.state).toBe(state), { timeout: 10_000 })
  return { card, until }
}

test('a take is recorded, heard, cut and given away, and stays until it is discarded', async () => {
  const requireSpace = vi.fn(async () => {})
  const { card, until } = create({ requireSpace })
  const started = await card.start('')
  await until('recording')
  expect(card.status).toMatchObject({ device: '大厅', rate: 8_000 })
  expect(card.resolveMedia(started?.id)).toBeNull()
  await expect(card.start('')).rejects.toThrow('请先保存或清除当前录音')
  const ready = await card.stop(started!.id)
  expect(ready).toMatchObject({
    state: 'ready',
    peak: 0.5,
    waveform: [0.5],
    previewUrl: `/media/${ready?.id}`,
  })
  expect(ready?.message).toBeUndefined()

  const edit = { start: 0, end: 5 / 8_000, gainDb: 0, title: 'con' }
  const file = await card.exportThrough(ready!.id, edit, undefined, async (path) => ({
    name: basename(path),
    size: (await readFile(path)).length,
  }))
  expect(file).toEqual({ name: '_con.wav', size: 56 + 5 * 4 })
  expect(requireSpace).toHaveBeenLastCalledWith(join(root, ready!.id), file.size)
  expect(await readdir(join(root, ready!.id))).toEqual(['result.json', 'take.wav'])
  expect(await card.discard(ready!.id)).toBeNull()
  expect(await readdir(root)).toEqual([])
})

test.each([
  ['dies', '录音写入中断，已保留录到的部分'],
  ['silent', '本次录音几乎无声音。请检查选择的输出和系统录音权限。'],
])(
  'what a recorder that %s has left can be used, and the operator hears what happened',
  async (kind, message) => {
    const { card, until } = create()
    const take = await card.start(kind)
    await until(kind === 'dies' ? 'ready' : 'recording')
    expect(await card.stop(take!.id)).toMatchObject({ state: 'ready', seconds: 10 / 8_000, message })
  },
)

test('a recorder that a full disk has cut off between two looks is told so', async () => {
  let looks = 0
  const requireSpace = async () => {
    if (looks++ > 0) throw noDiskSpace()
  }
  const { card, until } = create({ requireSpace })
  await card.start('dies')
  await until('ready')
  expect(card.status?.message).toBe('磁盘空间不足，已停止录音并保留片段')
})

test('a disk that fills up ends the take in time, and one that is full begins none', async () => {
  let full = false
  const requireSpace = async () => {
    if (full) throw noDiskSpace()
  }
  const { card, until } = create({ requireSpace, timing: { diskCheckMs: 20 } })
  await card.start('')
  await until('recording')
  full = true
  await until('ready')
  expect(card.status?.message).toBe('磁盘空间不足，已停止录音并保留片段')
  await card.discard(card.status!.id)
  await expect(card.start('')).rejects.toThrow('录音至少需要 2 GB 可用空间，请释放空间后重试')
  expect(card.status).toBeNull()
})

test('a recorder that says nothing is ended, and one that can’t be started leaves no draft', async () => {
  const { card, until } = create({ timing: { startMs: 300, graceMs: 100 } })
  await card.start('mute')
  await until('failed')
  expect(card.status?.message).toBe('未能启动录音，请确认已允许系统音频录制')
  const take = await card.start('mute')
  await new Promise((resolve) => setTimeout(resolve, 350))
  expect(await card.stop(take!.id)).toMatchObject({ state: 'failed' })
  const missing = create({ launch: () => spawn(join(root, 'nothing'), [], { stdio: 'pipe' }) })
  expect(await missing.card.start('')).toMatchObject({ state: 'failed', message: '录音组件启动失败' })
  expect(await readdir(root)).toEqual([])
})

test('after a crash the newest recording is offered, whatever state it was in, and older ones go', async () => {
  const draft = async (id: string, name: string, frames: number, told = 0) => {
    const folder = join(root, id.repeat(64))
    await mkdir(folder)
    const header = recordingHeader({ frames: told, rate: 8_000, channels: 1 })
    await writeFile(join(folder, name), Buffer.concat([header, Buffer.alloc(frames * 4)]))
    return folder
  }
  await draft('a', 'take.wav', 3)
  // The power went before its last samples were on the disk: somebody may still save the rest.
  await draft('d', 'take.wav', 3, 5)
  await new Promise((resolve) => setTimeout(resolve, 20))
  const newest = await draft('b', 'endpoint-capture.wav', 9)
  await writeFile(join(newest, 'endpoint-safe-bytes'), String(56 + 5 * 4))
  await draft('c', 'endpoint-capture.wav', 2)

  const log = vi.fn()
  const { card } = create({ log })
  const { draft: offered } = await card.devices()
  expect(offered).toMatchObject({
    id: 'b'.repeat(64),
    seconds: 5 / 8_000,
    message: '已恢复上次录音，可继续剪辑。',
  })
  expect((await readdir(root)).map((name) => name[0])).toEqual(['b', 'c', 'd'])
  expect(log.mock.calls).toEqual([[expect.stringContaining('d'.repeat(64)), expect.anything()]])
  // What can't be made safe is neither lost nor in the way.
  expect(await card.discard('b'.repeat(64))).toMatchObject({ state: 'failed', retained: true })
})

test('on Windows the show ends a recording of its output, and waits until nothing is recorded', async () => {
  const { card, until } = create()
  let playing = true
  const notify = vi.fn()
  const guard = new RecordingGuard({ isPlaying: () => playing, notify, finalize: () => card.finalize(true) })
  const begin = () => guard.start((release) => card.start('', release))
  await expect(begin()).rejects.toThrow('演出正在播放。暂停后即可录制所选输出通道。')
  expect(guard.beforePlayback()).toBeNull()
  playing = false
  const starting = begin()
  const allowed = guard.beforePlayback()
  expect((await starting)?.state).toMatch(/starting|recording/)
  await allowed
  await until('ready')
  expect(notify.mock.calls).toEqual([[true], [false]])
  expect(await readdir(join(root, card.status!.id))).toEqual(['result.json', 'take.wav'])
})

test('what Windows can’t record without the player is recorded whole, while the show keeps out', async () => {
  let playing = true
  const guard = new RecordingGuard({
    isPlaying: () => playing,
    notify: () => {},
    finalize: () => card.finalize(true),
  })
  const { card, until } = create({ guard: (begin) => guard.start(begin) })
  await card.start('choosy')
  await until('failed')
  expect(card.status?.message).toBe('演出正在播放。暂停后即可录制所选输出通道。')

  playing = false
  const take = await card.start('choosy')
  await until('recording')
  expect(card.status).toMatchObject({ id: take?.id, message: expect.stringContaining('已改为录制整个输出') })
  await guard.beforePlayback()
  await until('ready')
  expect(card.status?.message).toBe('演出播放已优先，已录片段可继续剪辑。')
})
