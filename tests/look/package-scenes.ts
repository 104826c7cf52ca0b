import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { buildShowExport } from '../../src/desktop/packages/content/build'
import { exportShowPackage } from '../../src/desktop/packages/format/write-package'
import { storedFile } from '../../src/desktop/packages/testing/packages'
import { show, song } from '../../src/shared/testing/cards'
import { dropFiles } from '../harness/files'
import type { Scene } from './scenes'

async function openExport(page: Page) {
  await page.locator('.header-actions .button', { hasText: /演出导出|Export Show/ }).click()
  await page.locator('.package-list').first().waitFor()
  return () => page.keyboard.press('Escape')
}

async function openFolder(page: Page) {
  const leave = await openExport(page)
  await page.locator('.export-kind .choice').last().click()
  return leave
}

/** A package with every kind of settings. */
async function packageWithSettings(path: string, folder: string) {
  const music = await storedFile(folder, '开场.mp3', Buffer.from('music'))
  const opening = song('opening', { mediaId: music.mediaId, src: undefined, loudnessTargetLufs: -16 })
  const rule = { id: 'doors', title: '开场', enabled: true, time: '19:30:00', repeat: 'daily' }
  const { projects, settings } = buildShowExport({
    projects: [
      show([opening], { id: 'gala', name: '年度晚会' }),
      ...['彩排', '颁奖典礼 · 备用'].map((name, at) => show([], { id: `${at}`, name })),
    ],
    outputFx: { enabled: true },
    schedule: { enabled: true, rules: [{ ...rule, projectId: 'gala', trackId: opening.id }] },
  })
  await exportShowPackage(path, projects, [music], { settings })
}

async function openImport(page: Page) {
  const folder = await mkdtemp(join(tmpdir(), 'look-'))
  const path = join(folder, '年度晚会 2026.ombrix')
  await packageWithSettings(path, folder)
  await dropFiles(page, [path])
  await page.locator('.package-file').waitFor()
  return async () => {
    await page.keyboard.press('Escape')
    await rm(folder, { recursive: true })
  }
}

export const PACKAGE_SCENES: readonly Scene[] = [
  { name: 'package-export', arrange: openExport },
  { name: 'package-export-scale-150', scale: 150, arrange: openExport },
  { name: 'package-folder', arrange: openFolder },
  { name: 'package-import', arrange: openImport },
  { name: 'package-import-small', width: 1040, height: 700, arrange: openImport },
]
