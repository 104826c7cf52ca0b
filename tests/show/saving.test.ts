/*
 * Checks on the real player that what it has saved survives a kill, a failed save on closing and a
 * shutdown. Each test prepares a player of its own, brings it to the critical moment and then
 * reads `state.json` straight from the disk, so the result doesn't rest on what the player says
 * about itself. The hook after each test ends whichever player was prepared last.
 */
import { mkdir, readdir, readFile, rename, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { prepareShow } from '../harness/library'
import { PlayerApp } from '../harness/player-app'
import { until } from '../harness/processes'

let app: PlayerApp
afterEach(() => app?.end())

const stored = async () => JSON.parse(await readFile(join(app.folder, 'state.json'), 'utf8')).data

test('killed while it saves without pause, the player loses no save that was answered', async () => {
  app = await PlayerApp.prepare()
  await prepareShow(app.folder, [{ name: 'opening', hertz: 300, seconds: 1 }])
  await app.open()
  let answered = 0
  // The player is killed twice, 430 and 710 ms after the first answer of the round, and has to
  // start again from what the kill left.
  for (const moment of [430, 710]) {
    // A page of the player's own that saves nothing by itself.
    await app.page.goto(new URL('/__ombrix_error?detail=-', app.page.url()).href)
    // The count is kept in the test's process and so outlives the page that reports it.
    await app.page.exposeFunction('answered', (save: number) => {
      answered = save
    })
    const before = answered
    const saving = app.page.evaluate(async (first) => {
      const { loadState, saveState } = window.ombrixDesktop!
      const { data } = await loadState()
      for (let save = first; ; save += 1) {
        await saveState({ ...data!, outputDeviceId: `${save}` })
        await (window as unknown as { answered(save: number): Promise<void> }).answered(save)
      }
    }, before + 1)
    // The loop never ends by itself; the kill rejects it. Turned into a value, that rejection can
    // be awaited below without failing the test.
    const killed = saving.catch((error) => error)
    const busy = expect.poll(() => answered).toBeGreaterThan(before)
    // Should saving break before the kill, `saving` rejects first and the test fails here.
    await Promise.race([saving, busy.then(() => sleep(moment))])
    await app.kill()
    await killed
    // The kill may fall between writing a save and reporting it. With 57 answered, the file may
    // hold 57 or 58, but not 56.
    expect([answered, answered + 1]).toContain(Number((await stored()).outputDeviceId))
    await app.open()
    const files = async () => (await readdir(app.folder)).filter((name) => name.startsWith('state.json'))
    await expect.poll(async () => (await files()).sort()).toEqual(['state.json', 'state.json.backup'])
  }
  expect(answered).toBeGreaterThan(3)
})

test('the music plays through every question, and the last choice is kept', async () => {
  app = await PlayerApp.prepare({ sound: true })
  await prepareShow(app.folder, [
    { name: 'opening', hertz: 300, seconds: 60 },
    { name: 'finale', hertz: 800, seconds: 5 },
  ])
  await app.open()
  await app.fire('opening')
  await app.hears(300)
  // A precision of -1 allows less than 5 Hz either way, so 296 passes and 306 doesn't.
  const stillPlays = async () => expect((await app.heard('main', 0.3)).pitch()).toBeCloseTo(300, -1)

  await app.closeWindow()
  const question = await app.window('确认结束本次使用')
  await stillPlays()
  await question.keyboard.press('Enter').catch(() => {})
  // A second close while it still stands would only bring it to the front.
  await until('the question to close', () => question.isClosed())

  const file = join(app.folder, 'state.json')
  await rename(file, `${file}.away`)
  // A folder under the file's name makes the save on closing fail; the real file waits beside it
  // and is put back afterwards.
  await mkdir(file)
  await app.closeWindow()
  await app.answer('确认结束本次使用', '#confirm')
  const failure = '关闭前保存失败，请检查磁盘空间和写入权限后重试'
  await app.window(failure)
  await stillPlays()
  await app.answer(failure, 'text=返回软件')
  await rmdir(file)
  await rename(`${file}.away`, file)

  await app.page.click('[data-track-id=finale]')
  await app.quit()
  expect((await stored()).selectedId).toBe('finale')
  expect(await app.leftProcesses()).toEqual([])
})

test('when the computer shuts down, an open question is not waited for, and all is saved', async () => {
  app = await PlayerApp.prepare()
  await prepareShow(app.folder, [
    { name: 'opening', hertz: 300, seconds: 5 },
    { name: 'finale', hertz: 800, seconds: 5 },
  ])
  await app.open()
  await app.page.click('[data-track-id=finale]')
  await app.press('Control+KeyQ')
  await app.window('确认结束本次使用')
  // The signal arrives while the question is still open, and nobody answers it.
  process.kill(app.process.child.pid!, 'SIGTERM')
  expect(await app.process.ended).toBe(0)
  expect((await stored()).selectedId).toBe('finale')
  expect(await app.leftProcesses()).toEqual([])
})
