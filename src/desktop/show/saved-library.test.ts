import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { StateStorage } from '../storage/state-storage'
import { MAX_STATE_BYTES, SavedLibrary, type SavedLibraryOptions } from './saved-library'

let folder: string
let file: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'ombrix 演出 '))
  file = join(folder, 'state.json')
})
afterEach(() => rm(folder, { recursive: true, force: true }))

const logged: string[] = []
const open = (repair?: SavedLibraryOptions['repair']) => {
  const log = (message: string) => void logged.push(message)
  return new SavedLibrary({ file, log, repair, storage: new StateStorage({ platform: 'linux', log }) })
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
  await running.saveState(full)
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
