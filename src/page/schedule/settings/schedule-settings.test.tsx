// @vitest-environment jsdom
import { act } from 'react'
import { expect, test } from 'vitest'
import { testRule } from '#shared/testing/schedule'
import { createTestDesktop } from '../../testing/desktop'
import { createPage } from '../../testing/draw'
import { go, testLibrary, testShow } from '../../testing/player'
import { ProScheduleCountdown } from '../countdown'
import { ProScheduleSettings } from './schedule-settings'

const STATUS = { clockResetRequired: false, claimedThrough: 0, ready: true, enabled: true, history: [] }

async function openTab() {
  const shows = [
    testShow([{ name: 'song' }, { name: 'encore' }]),
    testShow([{ name: 'matinee' }], { id: 'unopened' }),
  ]
  const desktop = createTestDesktop(testLibrary(shows), {
    'ombrixProSettings.get': (key) =>
      key === 'schedule' ? { enabled: true, rules: [testRule({ title: 'Doors' })] } : null,
    'ombrixProSchedule.ready': () => STATUS,
  })
  const player = await go({ desktop: desktop.bridge })
  const page = createPage(player)
  await page.draw(
    <>
      <ProScheduleSettings />
      <ProScheduleCountdown />
    </>,
  )
  const named = (name: string) => [...document.querySelectorAll<HTMLElement>(`[aria-label="${name}"]`)]
  const type = (name: string, value: string, at = 0) =>
    act(async () => {
      const field = named(name)[at] as HTMLInputElement | HTMLSelectElement
      const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!
      set!.call(field, value)
      field.dispatchEvent(new Event(field.tagName === 'SELECT' ? 'change' : 'input', { bubbles: true }))
    })
  const press = (text: string) =>
    act(async () => {
      const buttons = [...document.querySelectorAll('button')]
      buttons.find((button) => button.textContent === text || button.ariaLabel === text)!.click()
    })
  const rules = () => player.schedule.plans.get().value.rules
  return { player, desktop, page, named, type, press, rules }
}

test('a plan is made, aimed, timed and deleted as it stands on the page', async () => {
  const { player, page, named, type, press, rules } = await openTab()
  await press('＋ 添加播放计划')
  expect(rules()[1]).toMatchObject({
    title: '播放计划 2',
    enabled: false,
    trackId: 'song',
    projectId: 'show',
  })
  await type('计划目标演出', 'unopened', 1)
  expect(rules()[1]).toMatchObject({ trackId: 'matinee' })
  await type('计划播放时间', '07:30', 1)
  await type('计划名称', '', 1)
  await type('计划播放模式', 'loop', 1)
  expect(rules()[1]).toMatchObject({ time: '07:30:00', title: '定时播放', mode: 'loop', trackId: '' })
  await press('＋ 添加暂停区间')
  await type('暂停开始日期', '2030-05-02')
  expect(rules()[0]!.excludeDates).toEqual([{ start: '2030-05-02', end: '2030-05-02' }])
  // Digit by digit, as a keyboard brings it.
  await act(async () => named('暂停结束日期')[0]!.focus())
  for (const typed of ['0002-05-02', '0020-05-02', '0203-05-02', '2030-05-02', '2030-01-02', '2030-12-02']) {
    await type('暂停结束日期', typed)
  }
  expect(rules()[0]!.excludeDates).toEqual([{ start: '2030-05-02', end: '2030-12-02' }])
  await press('删除计划“Doors”')
  expect(rules()).toHaveLength(1)

  await act(() => {
    player.store.set({ showLocked: true })
    return player.advance(0.1)
  })
  const usable = [
    ...document.querySelectorAll<HTMLButtonElement>('button:enabled, input:enabled, select:enabled'),
  ]
  expect(usable.map((control) => control.textContent)).toEqual([
    '重新检查',
    '2026 年官方通知 ↗',
    '2027 年官方通知 ↗',
  ])
  await page.end()
})

test('a plan names its next start only while plans start at all', async () => {
  const { player, desktop, page } = await openTab()
  const outlook = () => document.querySelector('.plan-outlook > :last-child')?.textContent
  // The year comes first in Chinese, whatever the system's language is.
  expect(outlook()).toMatch(/^下次：\d{4}\/\d/)
  const stopped = { ...STATUS, clockResetRequired: true }
  await act(async () => desktop.emit('ombrixProSchedule.onStatus', stopped))
  expect(outlook()).toBe('系统时间已回拨，定时播放已暂停')
  await act(async () => desktop.emit('ombrixProSchedule.onStatus', STATUS))
  await act(async () => player.schedule.change({ ...player.schedule.plans.get().value, enabled: false }))
  expect(outlook()).toBe('定时服务已关闭')
  await page.end()
})

test('the foot of the window counts, rests while nothing would start, and stands still unseen', async () => {
  const { player, desktop, page, named } = await openTab()
  const value = () => document.querySelector('.schedule-countdown strong')?.textContent
  const before = value()
  expect(before).toMatch(/^\d\d:\d\d:\d\d$/)
  await act(() => player.advance(2))
  expect(value()).not.toBe(before)
  player.env.show(false)
  const still = value()
  await act(() => player.advance(5))
  expect(value()).toBe(still)
  await act(async () => player.env.show(true))
  expect(value()).not.toBe(still)

  const release = player.guards.add({ start: (_card, _phase, by) => (by === 'schedule' ? {} : null) })
  await act(() => player.advance(0.1))
  expect(value()).toBe('已暂停')
  release()
  await act(async () =>
    desktop.emit('ombrixProSchedule.onStatus', {
      ...STATUS,
      clockResetRequired: true,
      recovery: { at: 0, message: '系统时间已回退，已执行计划不会重复播放' },
    }),
  )
  expect(document.body.textContent).toContain('系统时间已回拨，定时播放已暂停')
  expect([value(), named('启用定时播放').length]).toEqual(['已暂停', 1])
  await page.end()
})
