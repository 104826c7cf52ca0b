import { readdir } from 'node:fs/promises'
import { afterEach, expect, test } from 'vitest'
import { PlayerApp } from './harness/player-app'
import { until } from './harness/processes'

let app: PlayerApp | undefined
afterEach(() => app?.end())

test('a second start shows the running player and ends, and closing the window ends every process', async () => {
  app = await PlayerApp.open()
  await app.sees('Ombrixlive')

  const second = app.launch()
  expect(await second.ended).toBe(0)
  expect(app.process.child.exitCode).toBe(null)

  await app.closeWindow()
  const question = await app.window('确认退出')
  await question.click('#cancel')
  await until('the question to go', () => app.pages.length === 1)
  await app.sees('Ombrixlive')

  await app.quit()
  expect(app.process.child.exitCode).toBe(0)
  expect(await app.leftProcesses()).toEqual([])
  expect(await readdir(app.folder)).not.toContain('instance.sock')
})
