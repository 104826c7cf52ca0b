import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ShowPackageManifest } from '../../src/desktop/packages/format/manifest'
import { type Choosers, fakeChoosers } from '../harness/choosers'
import { writePreferences } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { prepareEvening } from './evening'

let folder: string
let packed: string
let choosers: Choosers
let first: PlayerApp
let second: PlayerApp

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'round-trip-'))
  packed = join(folder, '晚会.ombrix')
  choosers = await fakeChoosers()
  const options = { environment: choosers.environment }
  first = await PlayerApp.prepare(options)
  second = await PlayerApp.prepare(options)
  await prepareEvening(first.folder)
  await writePreferences(second.folder, {})
  await Promise.all([first.open(), second.open()])
})
afterAll(async () => {
  await Promise.all([first?.end(), second?.end(), choosers?.end()])
  await rm(folder, { recursive: true, force: true })
})

async function exportTo(player: PlayerApp, path: string): Promise<ShowPackageManifest> {
  await choosers.answer(path)
  await player.click('选择位置并导出')
  await player.sees('已完整导出 1 个演出，共 3 首音乐')
  return JSON.parse(execFileSync('tar', ['-xzOf', path, 'manifest.json'], { encoding: 'utf8' }))
}

/** What a package says, whatever identifiers its only show has on the computer that wrote it. */
function content({ exportedAt: _, ...manifest }: ShowPackageManifest): unknown {
  const { id, categories, tracks } = 'projects' in manifest ? manifest.projects[0]! : manifest.project
  const text = [id, ...[...categories, ...tracks].map((part) => part.id)].reduce(
    (text, id, at) => text.replaceAll(`"${id}"`, `"#${at}"`),
    JSON.stringify(manifest),
  )
  return JSON.parse(text.replace('（导入） 2', '').replace(/schedule-[\w-]+/g, 'schedule'), withoutFindings)
}

/** Each computer finds these out about its files by itself, sooner or later. */
const FINDINGS = ['waveform', 'waveformDetail', 'playbackProfile', 'seekIndexPending']

function withoutFindings(key: string, value: unknown): unknown {
  if (FINDINGS.includes(key)) return undefined
  // The end of the file has no number until it was measured.
  const card = value as { cueOut?: number; duration?: number } | null
  return card && typeof card === 'object' && card.cueOut === 0 ? { ...card, cueOut: card.duration } : value
}

const importShow = async (unwanted: readonly string[] = []) => {
  await choosers.answer(packed)
  await second.click('演出导入')
  await second.click('选择演出包')
  await second.sees('确认导入')
  const dialog = second.page.getByRole('dialog')
  for (const section of unwanted) await dialog.getByText(section, { exact: true }).click()
  await second.click('确认导入')
  await second.sees('已恢复，共 3 首音乐')
  await second.click('关闭提示')
}
const theme = () => second.page.locator('html').getAttribute('data-theme')
const isStored = (key: string) => existsSync(join(second.folder, `pro-settings-${key}.json`))

test('a show comes over with all that it has, and with the settings that were ticked', async () => {
  await first.click('演出导出')
  await first.sees('1 条计划，与所选演出一同保存')
  const before = content(await exportTo(first, packed))

  await importShow(['通用设置', '输出效果器', '统一响度', '定时播放'])
  expect([await theme(), isStored('outputFx'), isStored('schedule')]).toEqual(['light', false, false])

  await importShow()
  await expect.poll(theme).toBe('graphite')
  await second.click('演出导出')
  const dialog = second.page.getByRole('dialog')
  await second.click('清空')
  await dialog.getByText('演出（导入） 2').click()
  expect(content(await exportTo(second, join(folder, 'again.ombrix')))).toEqual(before)
})
