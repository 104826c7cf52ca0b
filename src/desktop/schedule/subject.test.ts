import { expect, test } from 'vitest'
import type { ScheduleStatus } from '#shared/schedule/service'
import { testRule } from '#shared/testing/schedule'
import type { DesktopContext } from '../context'
import { createFakeHost } from '../host/fake'
import { ProjectRestartGate } from '../project-storage/restart-gate'
import { Settings } from '../settings/areas'
import { StateStorage } from '../storage/state-storage'
import { temporaryFolder } from '../testing/folder'
import { scheduleSubject } from './subject'

async function open(ledger: object = {}) {
  const project = await temporaryFolder()
  const fake = createFakeHost()
  const storage = new StateStorage({ platform: 'linux', log: () => {} })
  await storage.atomicWriteJson(`${project}/pro-schedule-history.json`, ledger)
  const settings = new Settings({ folder: project, storage })
  const restartGate = new ProjectRestartGate()
  const context = {
    ...{
      host: fake.host,
      storage,
      settings,
      restartGate,
      folders: { project },
      log: () => {},
      emit: () => {},
    },
    mainWindow: { destroyed: false },
  } as unknown as DesktopContext
  const subject = scheduleSubject(context)
  settings.addAreas(subject.settings ?? [])
  for (const { run } of subject.start ?? []) await run()
  const asked = subject.operations as Record<string, (...given: unknown[]) => Promise<ScheduleStatus>>
  const isAwake = () => fake.blockers.some(({ active }) => active)
  return { fake, subject, settings, restartGate, asked, isAwake }
}

test('the computer stays awake exactly while something would start, and a page that is gone starts nothing', async () => {
  const { subject, settings, restartGate, asked, isAwake } = await open()
  await settings.set('schedule', { enabled: true, rules: [testRule()] })
  expect(isAwake()).toBe(false)
  expect(await asked['ombrixProSchedule.ready']!(null, true)).toMatchObject({ ready: true, enabled: true })
  expect(isAwake()).toBe(true)
  await settings.set('schedule', { enabled: true, rules: [testRule({ enabled: false })] })
  expect(isAwake()).toBe(false)
  await settings.set('schedule', { enabled: true, rules: [testRule()] })

  restartGate.begin()
  expect([await asked['ombrixProSchedule.status']!(), isAwake()]).toMatchObject([{ ready: false }, false])
  restartGate.cancel()
  expect(isAwake()).toBe(true)
  const [ending] = subject.pageEndings!
  expect(ending!.on).toContain('pageGone')
  ending!.run(1)
  expect(isAwake()).toBe(false)
  for (const { run } of subject.quit!.steps!) run()
})

test('plans count as the page shows them, also when they can’t be stored', async () => {
  const { subject, settings, asked, isAwake } = await open()
  await asked['ombrixProSchedule.ready']!(null, true)
  for (const enabled of [true, false]) {
    const plans = { enabled, rules: [testRule()], tooMuch: 'x'.repeat(65_536) }
    await expect(settings.set('schedule', plans)).rejects.toThrow('计划和例外日期过多')
    expect(isAwake()).toBe(enabled)
  }
  for (const { run } of subject.quit!.steps!) run()
})

test('a clock that stands behind what was played is reset only when the operator says so', async () => {
  const { fake, subject, asked } = await open({ claimedThrough: Date.now() + 600_000 })
  const reset = () => asked['ombrixProSchedule.resetClock']!()
  fake.choices.push(0, 1)
  expect(await reset()).toMatchObject({ clockResetRequired: true })
  expect(await reset()).toMatchObject({ clockResetRequired: false })
  await reset()
  expect(fake.calls.filter(([name]) => name === 'message')).toHaveLength(2)
  for (const { run } of subject.quit!.steps!) run()
})
