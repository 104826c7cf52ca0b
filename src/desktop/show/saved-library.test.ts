import { mkdir, readdir, readFile, rename, rm, rmdir, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { show, song } from '#shared/testing/cards'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { MAX_STATE_BYTES, SavedLibrary, type SavedLibraryOptions } from './saved-library'

let folder: string
let file: string
beforeEach(async () => {
  folder = await temporaryFolder()
  file = join(folder, 'state.json')
})

const logged: string[] = []
const open = (repair?: SavedLibraryOptions['repair'], keepMusic?: SavedLibraryOptions['keepMusic']) => {
  const log = (message: string) => void logged.push(message)
  const storage = new StateStorage({ platform: 'linux', log, wait: async () => {} })
  return new SavedLibrary({ file, log, repair, keepMusic, storage })
}
const library = (name: string) => ({
  version: 1,
  projects: [{ id: 'p', name, categories: [], tracks: [] }],
})
const media = (digit: string) => digit.repeat(64)
const untouched = '项目数据读取失败，原文件和备份已保留，请恢复备份后重新启动软件'

test('a saved library comes back with the time of its save; without any file there is nothing saved', async () => {
  expect(await open().loadState()).toEqual({ version: 1, data: null, updatedAt: null })
  const { updatedAt } = await open().saveState(library('晚会'))
  expect(await open().loadState()).toEqual({ version: 1, data: library('晚会'), updatedAt })
  const text = await readFile(file, 'utf8')
  expect(text).toBe(
    `{"version":1,"data":${JSON.stringify(library('晚会'))},"updatedAt":${JSON.stringify(updatedAt)}}`,
  )
})

test('the page gets the repaired library; without it, nothing is saved over the file', async () => {
  await open().saveState(library('one'))
  expect((await open(() => library('mended') as never).loadState()).data).toEqual(library('mended'))
  const failing = open(() => Promise.reject(new Error('no index')))
  await expect(failing.loadState()).rejects.toThrow('no index')
  await expect(failing.saveState(library('first show'))).rejects.toThrow(untouched)
  expect((await open().loadState()).data).toEqual(library('one'))
})

test('a load waits for the saves before it', async () => {
  const running = open()
  await running.saveState(library('old'))
  const saved = running.saveState(library('new'))
  expect((await running.loadState()).data).toEqual(library('new'))
  await saved
})

test('what is refused changes no file', async () => {
  const running = open()
  await running.saveState(library('one'))
  const room = MAX_STATE_BYTES - Buffer.byteLength(JSON.stringify(library('')))
  const full = library('演'.repeat(Math.floor(room / 3)) + 'a'.repeat(room % 3))
  for (const [value, refusal] of [
    [undefined, '项目数据格式无效'],
    [{ ...library('x'), projects: [] }, '项目数据格式无效'],
    [{ ...full, outputDeviceId: '' }, '超过保存上限'],
  ] as const) {
    await expect(running.saveState(value)).rejects.toThrow(refusal)
  }
  expect((await running.loadState()).data).toEqual(library('one'))
  expect(await readdir(folder)).toEqual(['state.json'])
  // Its levels are not saved.
  const waveform = new Array(MAX_STATE_BYTES / 5).fill(0.25)
  const another = [show([song('a', { mediaId: media('a'), waveform })])]
  await running.requireRoom(another)
  await running.saveState(full)
  await expect(running.requireRoom(another)).rejects.toThrow('将超过保存上限')
})

describe('a newest version that can not be opened', () => {
  const newest = `{"version":2,"data":{"mediaId":"${media('f')}"}}`
  const kept = async () => (await readdir(folder)).filter((name) => name.startsWith('state.refused-'))

  test('gives way to its backup, and is kept with its music', async () => {
    const before = open()
    const { updatedAt } = await before.saveState(library('older'))
    await before.saveState(library('newer'))
    await writeFile(file, newest)
    let musicKept = 0
    const running = open(undefined, async () => void musicKept++)
    expect(await running.loadState()).toMatchObject({
      data: library('older'),
      updatedAt,
      insteadOf: 'unusable',
    })
    expect(musicKept).toBe(1)
    await running.saveState(library('goes on'))
    await running.saveState(library('and on'))
    const [copy, ...others] = await kept()
    expect(others).toEqual([])
    expect(await readFile(join(folder, copy!), 'utf8')).toBe(newest)
    expect(await running.savedMediaIds()).toEqual(new Set([media('f')]))
    expect(await open().loadState()).not.toHaveProperty('insteadOf')
  })

  test('because nobody can read it gives way as well, and is never written over', async () => {
    await open().saveState(library('older'))
    await rename(file, `${file}.backup`)
    await mkdir(file) // exists and can't be read as a file, whoever runs the test
    const running = open()
    expect(await running.loadState()).toMatchObject({ data: library('older'), insteadOf: 'unusable' })
    await expect(running.saveState(library('goes on'))).rejects.toThrow()
    await expect(running.savedMediaIds()).rejects.toThrow()

    await rmdir(file)
    await writeFile(file, newest)
    await running.saveState(library('goes on'))
    expect(await readFile(join(folder, (await kept())[0]!), 'utf8')).toBe(newest)
  })

  test('is kept also when it comes back while the program runs; of many, the last three are', async () => {
    const running = open()
    await running.saveState(library('first show'))
    for (const second of [1, 2, 3, 4]) {
      await writeFile(file, JSON.stringify({ version: 1, data: library(`brought back ${second}`) }))
      await utimes(file, second, second)
      await running.saveState(library('goes on'))
    }
    expect(await kept()).toEqual([2, 3, 4].map((second) => `state.refused-1970-01-01T00-00-0${second}-000Z`))
  })

  test('that is away for once keeps its music', async () => {
    let musicKept = 0
    const start = () => open(undefined, async () => void musicKept++).loadState()
    expect(await start()).toMatchObject({ data: null })
    expect(musicKept).toBe(1)
    await open().saveState(library('show'))
    expect(await start()).toMatchObject({ data: library('show') })
    expect(musicKept).toBe(1)
    await rename(file, `${file}.backup`)
    expect(await start()).toMatchObject({ data: library('show'), insteadOf: 'missing' })
    expect(musicKept).toBe(2)
  })
})

describe('with a file and a backup that are both damaged', () => {
  const damaged = {
    '': '{"version":1,"data":{',
    '.backup': '{"version":1,"data":{"version":1,"projects":[]}}',
  }
  beforeEach(async () => {
    for (const [ending, text] of Object.entries(damaged)) await writeFile(file + ending, text)
  })

  test('nothing is loaded, saved or replaced until a later load succeeds', async () => {
    const running = open()
    logged.length = 0
    await expect(running.loadState()).rejects.toThrow(untouched)
    expect(logged.join()).toContain(`${file}.backup`)
    expect(running.loaded).toBe(false)
    await expect(running.saveState(library('first show'))).rejects.toThrow(untouched)
    await expect(open().saveState(library('never loaded'))).rejects.toThrow(untouched)
    for (const [ending, text] of Object.entries(damaged)) {
      expect(await readFile(file + ending, 'utf8')).toBe(text)
    }
    await writeFile(file, JSON.stringify({ version: 1, data: library('restored') }))
    expect(await running.loadState()).toEqual({ version: 1, data: library('restored'), updatedAt: null })
    await running.saveState(library('goes on'))
  })
})

test('the media that either file names are known, however damaged it is', async () => {
  const running = open()
  expect(await running.savedMediaIds()).toEqual(new Set())
  await writeFile(`${file}.backup`, `{"mediaId":"${media('a')}","src":"/media/${media('b')}"}`)
  await writeFile(file, `{"mediaId":"${media('c')}`)
  expect(await running.savedMediaIds()).toEqual(new Set([media('a'), media('b'), media('c')]))
  await rm(file)
  expect(await running.savedMediaIds()).toEqual(new Set([media('a'), media('b')]))
  await mkdir(file) // exists and can't be read as a file, whoever runs the test
  await expect(running.savedMediaIds()).rejects.toThrow()
})
