import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Choosers, fakeChoosers } from '../harness/choosers'
import { chooseFiles } from '../harness/files'
import { prepareShow, writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'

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
  await first.page.screenshot({ path: '/tmp/pk-1.png' })
  await first.sees('选择位置并导出')
  await first.page.screenshot({ path: '/tmp/pk-2.png' })
  await first.click('选择位置并导出')
  await first.sees('已完整导出 1 个演出，共 2 首音乐')
  await first.page.screenshot({ path: '/tmp/pk-3.png' })

  await second.click('演出导入')
  await second.page.screenshot({ path: '/tmp/pk-4.png' })
  await chooseFiles(second.page, [target], () => second.click('选择演出包'))
  await second.sees('确认导入')
  await second.page.screenshot({ path: '/tmp/pk-5.png' })
  await second.click('确认导入')
  await second.sees('已恢复，共 2 首音乐')
  await second.page.screenshot({ path: '/tmp/pk-6.png' })
  await second.page.locator('.track-card', { hasText: 'b' }).dblclick()
  expect((await second.heard('main', 1)).pitch(0.5)).toBeCloseTo(900, -1)
})
