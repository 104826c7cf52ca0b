import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { StateStorage } from '../storage/state-storage'
import { Settings } from './areas'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'ombrix 设置 '))
})
afterEach(() => rm(folder, { recursive: true, force: true }))
const open = () => new Settings({ folder, storage: new StateStorage({ platform: 'linux', log: () => {} }) })

test('a read between two writes answers the last one, and so does the next run', async () => {
  const settings = open()
  const first = settings.set('control', { step: 1 })
  const read = settings.get('control')
  const second = settings.set('control', { step: 2 })
  expect(await read).toEqual({ step: 2 })
  await Promise.all([first, second])
  expect(await open().get('control')).toEqual({ step: 2 })
  expect(await open().get('outputFx')).toBeNull()
})

test('the monitor settings are always whole', async () => {
  const settings = open()
  expect(await settings.get('monitor')).toEqual({ enabled: false, deviceId: '' })
  await settings.set('monitor', { enabled: true, deviceId: 'headphones', extra: 1 })
  expect(JSON.parse(await readFile(join(folder, 'pro-settings-monitor.json'), 'utf8'))).toEqual({
    enabled: true,
    deviceId: 'headphones',
  })
})

test('unknown names, lists and documents over the limit are refused', async () => {
  const settings = open()
  const fitting = { text: '演'.repeat(21841) } // 65,536 bytes with the rest of its JSON text, less two
  await settings.set('control', { ...fitting, text: `${fitting.text}ab` })
  await expect(settings.set('control', { text: `${fitting.text}abc` })).rejects.toThrow('专业设置内容过大')
  await expect(settings.set('control', [])).rejects.toThrow('专业设置内容无效')
  await expect(settings.get('../state')).rejects.toThrow('专业设置名称无效')
})
