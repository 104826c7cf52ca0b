import { mkdir, readdir, readFile, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { deferred } from '../../jobs/deferred'
import { MediaError } from '../../jobs/errors'
import { temporaryFolder } from '../../testing/folder'
import { SongInbox, type SongInboxOptions } from './inbox'

const ID = '0a1b2c3d-0000-4000-8000-00000000000'
const { signal } = new AbortController()

/** Stands for the tool that takes the sound out of videos: half of the video, unless a test says otherwise. */
const half: SongInboxOptions['extractAudio'] = async (video, { tempRoot }) => {
  const path = join(tempRoot, 'sound.m4a')
  const whole = await readFile(video)
  await writeFile(path, whole.subarray(whole.length / 2))
  return { path, cleanup: async () => {} }
}

async function openInbox(options: Partial<SongInboxOptions> = {}) {
  const root = options.root ?? join(await temporaryFolder(), 'song-inbox')
  const policy = { file: 100, total: 250, count: 4, uploads: 2, reserve: 10 }
  const types = new Set(['.mp3', '.wav', '.m4a'])
  const videoTypes = new Set(['.mov', '.ts'])
  const inbox = new SongInbox({ root, types, videoTypes, extractAudio: half, policy, ...options })
  const send = (name: string, bytes: number, declared = bytes) =>
    inbox.accept(Readable.from([Buffer.alloc(bytes, 1)]), name, declared, { signal })
  const left = () => readdir(root, { recursive: true }).catch(() => [])
  return { inbox, send, root, left }
}

const bytes = (length: number, ending: string) => 'é'.repeat((length - ending.length) / 2) + ending

test('songs arrive whole, videos as their sound, and all are there after a restart', async () => {
  const { inbox, send, root } = await openInbox()
  await send('一首歌.mp3', 60)
  await send('clip.mov', 80)
  const names = [
    { name: '一首歌.mp3', size: 60 },
    { name: 'clip.m4a', size: 40 },
  ]
  expect(inbox.list()).toMatchObject(names)
  const [song, video] = inbox.list()
  expect(await readdir(join(root, video!.id))).toEqual(['clip.m4a'])
  await utimes(join(root, song!.id, song!.name), 1000, 1000)
  const { inbox: next } = await openInbox({ root })
  await next.load()
  expect(next.list()).toMatchObject(names)
  expect(next.list()[0]!.receivedAt).toBe(1_000_000)
})

test.each([
  ['a name of 191 bytes', bytes(191, 'a.mp3'), 10, 10, 415],
  ['a video whose sound has too long a name', bytes(190, 'abc.ts'), 10, 10, 415],
  ['a device of Windows', 'COM¹.wav', 10, 10, 415],
  ['a way out of the folder', '../a.mp3', 10, 10, 415],
  ['a hidden file', '.mp3', 10, 10, 415],
  ['no song', 'a.pdf', 10, 10, 415],
  ['nothing', 'a.mp3', 0, 0, 413],
  ['no length', 'a.mp3', 10, Number.NaN, 413],
  ['more than one song may have', 'a.mp3', 101, 101, 413],
  ['more than was declared', 'a.mp3', 11, 10, 413],
  ['less than was declared', 'a.mp3', 9, 10, 400],
])('%s is refused, and nothing of it stays', async (_, name, sent, declared, status) => {
  const { inbox, send, left } = await openInbox()
  await expect(send(name, sent, declared)).rejects.toMatchObject({ status })
  expect(inbox.list()).toEqual([])
  expect(await left()).toEqual([])
})

test('a name of 190 bytes is taken', async () => {
  const { inbox, send } = await openInbox()
  await send(bytes(190, 'ab.mp3'), 10)
  expect(inbox.list()).toHaveLength(1)
})

test('songs on their way hold their room, in the inbox and on the disk', async () => {
  const { inbox, send } = await openInbox()
  const body = new Readable({ read() {} })
  const first = inbox.accept(body, 'a.mp3', 100, { signal })
  const second = inbox.accept(new Readable({ read() {} }), 'b.mp3', 100, {
    signal: AbortSignal.timeout(100),
  })
  await expect(send('c.mp3', 10)).rejects.toMatchObject({ status: 429 })
  await expect(second).rejects.toThrow()
  await send('c.mp3', 100)
  await expect(send('d.mp3', 51)).rejects.toMatchObject({ status: 507, message: /收件箱已满/ })
  body.push(Buffer.alloc(100))
  body.push(null)
  await first
  expect(inbox.list()).toHaveLength(2)

  const small = await openInbox({ freeSpace: async () => ({ bavail: 100n, bsize: 1n }) })
  await small.send('a.mp3', 90)
  await expect(small.send('a.mp3', 91)).rejects.toMatchObject({ status: 507, message: /剩余空间不足/ })
  await expect(small.send('a.mov', 90)).rejects.toMatchObject({ status: 507 })
})

test.each([
  ['no_audio', 422, '原因'],
  ['invalid_audio', 422, '原因'],
  ['extraction_size_limit', 413, '原因'],
  ['extraction_timeout', 503, '电脑暂时无法提取音轨，请联系音控师后重试'],
] as const)('a video without usable sound (%s) says so', async (code, status, message) => {
  const extractAudio = () => Promise.reject(new MediaError('原因', code))
  const { send, left } = await openInbox({ extractAudio })
  await expect(send('a.mov', 10)).rejects.toMatchObject({ status, message })
  expect(await left()).toEqual([])
})

test('a tool that outlives its video keeps the folder until it is gone', async () => {
  const gone = deferred<void>()
  const failure = Object.assign(new MediaError('停', 'extraction_timeout'), { toolGone: gone.promise })
  const { send, left } = await openInbox({ extractAudio: () => Promise.reject(failure) })
  await expect(send('a.mov', 10)).rejects.toThrow()
  expect(await left()).not.toEqual([])
  gone.resolve()
  await expect.poll(left).toEqual([])
})

test('a start clears what never became a song, and touches nothing else', async () => {
  const { inbox, root } = await openInbox()
  const files = {
    [`${ID}1`]: '.partial',
    [`${ID}2`]: '.processing/clip.mov',
    [`${ID}3`]: '.processing/.termination-pending',
    [`${ID}4`]: 'notes.txt',
    others: '.partial',
  }
  for (const [folder, file] of Object.entries(files)) {
    await mkdir(join(root, folder, file, '..'), { recursive: true })
    await writeFile(join(root, folder, file), 'x')
  }
  await inbox.load()
  expect(inbox.list()).toEqual([])
  expect((await readdir(root)).sort()).toEqual([`${ID}3`, `${ID}4`, 'others'])
})

test('a song belongs to one import at a time, which alone may take it away', async () => {
  const { inbox, send, left } = await openInbox()
  await send('a.mp3', 10)
  const { id } = inbox.list()[0]!
  const failed = inbox.copyForImport(id, 'first', () => Promise.reject(new Error('no disk')))
  await expect(inbox.copyForImport(id, 'first', async () => {})).rejects.toThrow('来歌正在导入')
  await expect(failed).rejects.toThrow('no disk')

  expect(await inbox.copyForImport(id, 'first', async (path) => `${await readFile(path)}`.length)).toBe(10)
  await expect(inbox.remove(id)).rejects.toThrow('来歌正在导入')
  inbox.release('first')
  await inbox.copyForImport(id, 'second', async () => {})
  await expect(inbox.remove(id, 'first')).rejects.toThrow('来歌正在导入')
  await inbox.remove(id, 'second')
  expect([inbox.list(), await left()]).toEqual([[], []])
  await inbox.remove(id)
  await expect(inbox.remove('../media')).rejects.toThrow('无效的收件编号')
})
