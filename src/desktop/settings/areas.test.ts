import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { audioSubject } from '../audio/subject'
import { controlSubject } from '../control/subject'
import { outputFxSettings } from '../effects/subject'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { Settings } from './areas'

let folder: string
beforeEach(async () => {
  folder = await temporaryFolder()
})
const open = () => {
  const settings = new Settings({ folder, storage: new StateStorage({ platform: 'linux', log: () => {} }) })
  for (const subject of [audioSubject(), controlSubject(), { settings: [outputFxSettings] }]) {
    settings.addAreas(subject.settings ?? [])
  }
  return settings
}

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
  await expect(settings.get('../state' as never)).rejects.toThrow('专业设置名称无效')
})

test('what was saved and can’t be read is no empty answer; damaged content is one, but for the monitor', async () => {
  const file = (key: string) => join(folder, `pro-settings-${key}.json`)
  for (const key of ['control', 'monitor']) await writeFile(file(key), '{"enabled":tr')
  expect(await open().get('control')).toBeNull()
  await expect(open().get('monitor')).rejects.toThrow('文件读取失败')

  await writeFile(`${file('monitor')}.backup`, '{"enabled":true,"deviceId":"headphones"}')
  expect(await open().get('monitor')).toEqual({ enabled: true, deviceId: 'headphones' })

  // A folder in its place can't be read by anybody, whatever the rights.
  await mkdir(file('outputFx'))
  await expect(open().get('outputFx')).rejects.toThrow('文件读取失败')
})
