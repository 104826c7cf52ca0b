import { execFileSync } from 'node:child_process'
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Choosers, fakeChoosers } from '../harness/choosers'
import { dropFiles } from '../harness/files'
import { prepareShow, writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'

let folder: string
let choosers: Choosers
let first: PlayerApp
let second: PlayerApp
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'packages-'))
  choosers = await fakeChoosers()
  const options = { sound: true, environment: choosers.environment }
  first = await PlayerApp.prepare(options)
  second = await PlayerApp.prepare(options)
  await prepareShow(first.folder, [
    { name: 'a', hertz: 400, seconds: 20 },
    { name: 'b', hertz: 900, seconds: 20 },
  ])
  await writePreferences(second.folder, { doubleClickPlay: true })
  await Promise.all([first.open(), second.open()])
})
afterAll(async () => {
  await Promise.all([first?.end(), second?.end(), choosers?.end()])
  await rm(folder, { recursive: true, force: true })
})

test('a show travels in one file to another player, and plays there', async () => {
  const target = join(folder, '演出 晚会.ombrix')
  await choosers.answer(target)
  await first.click('演出导出')
  await first.click('选择位置并导出')
  await first.sees('已完整导出 1 个演出，共 2 首音乐')
  expect(await readdir(folder)).toEqual(['演出 晚会.ombrix'])
  execFileSync('gzip', ['-t', '-S', '.ombrix', target])

  await second.click('演出导入')
  await second.click('选择演出包')
  await second.click('确认导入')
  await second.sees('已恢复，共 2 首音乐')
  await second.page.locator('.track-card', { hasText: 'b' }).dblclick()
  await second.hears(900)
})

test('its music lies in a folder under its own names', async () => {
  await choosers.answer(folder)
  await second.click('演出导出')
  await second.page.getByText('按原文件名导出音乐').click()
  await second.page.getByLabel('文件夹名称').fill('Songs')
  await second.click('选择位置并导出')
  await second.sees('已导出 2 份音频文件。')
  const files = await readdir(join(folder, 'Songs'), { recursive: true })
  expect(files.filter((name) => name.endsWith('.wav')).sort()).toEqual([
    join('演出（导入）', '开场', 'a.wav'),
    join('演出（导入）', '开场', 'b.wav'),
  ])
})

test('the window closes while a place is being chosen, and with a package that waits for a choice', async () => {
  await choosers.answer()
  await first.click('演出导出')
  await first.click('选择位置并导出')
  await first.sees('请选择保存位置，随后开始打包…')
  await first.quit()

  await dropFiles(second.page, [join(folder, '演出 晚会.ombrix')])
  await second.sees('确认导入')
  await second.quit()
  const left = join(second.folder, 'show-package-temp')
  await until('the unpacked package to go', async () => (await readdir(left)).length === 0)
})
