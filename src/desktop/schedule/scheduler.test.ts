import { expect, test } from 'vitest'
import type { ScheduleLedger, ScheduleStatus, ScheduleTrigger } from '#shared/schedule/service'
import { testRule } from '#shared/testing/schedule'
import { SerialQueue } from '../storage/serial-queue'
import { ProScheduler } from './scheduler'

const NINE = new Date('2026-03-02T09:00:00').getTime()
const PLANS = { enabled: true, rules: [testRule({ id: 'doors' })] }

/** A scheduler whose clock and disk the test holds, a second before nine. */
function open(ledger: unknown = {}) {
  const world = {
    now: NINE - 1000,
    disk: null as ScheduleLedger | null,
    rung: [] as ScheduleTrigger[],
    write: async (_next: ScheduleLedger) => {},
    reach: () => {},
  }
  let status: ScheduleStatus | undefined
  const scheduler = new ProScheduler({
    changes: new SerialQueue(),
    now: () => world.now,
    async persist(next) {
      await world.write(next)
      world.disk = next
    },
    send(trigger) {
      world.reach()
      world.rung.push(trigger)
    },
    onChange: (next) => {
      status = next
    },
  })
  scheduler.load(ledger)
  scheduler.configure(PLANS)
  scheduler.setReady(true)
  /** Looks at the clock every quarter of a second until then, or only once when it jumps. */
  const until = async (time: number) => {
    while (world.now < time) {
      world.now = Math.min(time, world.now + 250)
      await scheduler.tick()
    }
  }
  const jump = async (time: number) => {
    world.now = time
    await scheduler.tick()
  }
  const titles = () => world.rung.map(({ rule }) => rule.id)
  return { world, scheduler, until, jump, titles, status: () => status! }
}

test('a start lies on the disk before the page hears of it, and comes once', async () => {
  const { world, scheduler, until, jump, status } = open()
  world.reach = () => expect(world.disk?.handled).toEqual(['doors|2026-03-02|09:00:00'])
  await until(NINE + 1000)
  expect(world.rung).toMatchObject([{ at: NINE, expiresAt: NINE + 2500, rule: { id: 'doors' } }])
  const [{ id }] = world.rung as [ScheduleTrigger]
  expect(await scheduler.acknowledge(id, { status: 'sung', message: 'x'.repeat(300) })).toBe(true)
  expect(await scheduler.acknowledge(id, { status: 'played', message: '' })).toBe(false)
  expect(status().history).toMatchObject([{ id, status: 'failed', message: 'x'.repeat(250) }])

  // The clock goes back a little: the same minute comes again, and its start doesn't.
  await jump(NINE - 2000)
  expect(status()).toMatchObject({ clockResetRequired: false, recovery: { at: NINE - 2000 } })
  await until(NINE + 1000)
  expect(world.rung).toHaveLength(1)
})

test('of two plans at one second the more important one rings first', async () => {
  const { scheduler, until, titles } = open()
  scheduler.configure({ enabled: true, rules: [testRule({ id: 'a' }), testRule({ id: 'b', priority: 9 })] })
  await until(NINE + 1000)
  expect(titles()).toEqual(['b', 'a'])
})

test('whoever types in a plan takes no start away; what is new or switched on counts from then', async () => {
  const { world, scheduler, jump, titles } = open()
  const [doors] = PLANS.rules as [(typeof PLANS.rules)[0]]
  const change = (...rules: unknown[]) => scheduler.configure({ enabled: true, rules })
  world.now = NINE + 50
  change({ ...doors, title: 'Door' }, testRule({ id: 'new' }))
  await jump(NINE + 100)
  expect(titles()).toEqual(['doors'])

  const late = open()
  late.scheduler.configure({ ...PLANS, enabled: false })
  late.world.now = NINE + 50
  late.scheduler.configure(PLANS)
  await late.jump(NINE + 100)
  expect(late.titles()).toEqual([])
})

test('between disk and page only a change of this very plan, or of the switch, takes its start back', async () => {
  const [doors] = PLANS.rules as [(typeof PLANS.rules)[0]]
  const during = async (plans: unknown) => {
    const { world, scheduler, until, titles, status } = open()
    world.write = async () => void scheduler.configure(plans)
    await until(NINE + 250)
    return [titles().length, status().history[0]?.message]
  }
  expect(await during({ ...PLANS, rules: [{ ...doors, title: 'D' }, testRule({ id: 'x' })] })).toEqual([
    1,
    '等待播放器确认',
  ])
  const takenBack = [0, '计划已变更、关闭或过期']
  expect(await during({ ...PLANS, enabled: false })).toEqual(takenBack)
  expect(await during({ ...PLANS, rules: [{ ...doors, trackId: 'other' }] })).toEqual(takenBack)
})

test('nothing is made up for, and the operator is told', async () => {
  const jumped = { recovery: { message: '系统已恢复或时间已跳变，错过的计划不补播' } }
  for (const late of [2100, 600_000]) {
    const { jump, titles, status } = open()
    await jump(NINE + late)
    expect(titles()).toEqual([])
    expect(status()).toMatchObject(jumped)
  }
  const { world, until, titles, status } = open()
  world.write = () => Promise.reject(new Error('disk full'))
  await until(NINE + 3000)
  expect([titles(), status().history, status().recovery?.message]).toEqual([
    [],
    [],
    '保存执行记录失败，已取消本次播放',
  ])
})

test('a clock far behind the last start holds everything until the operator has confirmed it', async () => {
  const history = [{ id: 'row', key: 'k', ruleId: 'r', title: 'T', at: NINE, status: 'sent', message: '' }]
  const { world, scheduler, until, titles, status } = open({
    handled: ['k', 3],
    history,
    claimedThrough: NINE + 600_000,
  })
  await until(NINE + 500)
  expect([titles(), status().clockResetRequired]).toEqual([[], true])
  expect(await scheduler.confirmClockReset()).toMatchObject({
    clockResetRequired: false,
    claimedThrough: NINE + 500,
    history: [{ status: 'failed', message: '上次退出前未收到执行确认，未重播' }],
  })
  expect(world.disk?.handled).toEqual(['k'])
  scheduler.configure({ enabled: true, rules: [testRule({ time: '09:00:02' })] })
  await until(NINE + 2500)
  expect(titles()).toEqual(['rule'])
})

test('a page that never answers, or can’t be reached, leaves a failed start', async () => {
  const { until, status } = open()
  await until(NINE + 15_500)
  expect(status().history).toMatchObject([{ status: 'failed', message: '未收到执行确认，未重播' }])
  const gone = open()
  gone.world.reach = () => {
    throw new Error('no window')
  }
  await gone.until(NINE + 500)
  expect(gone.status().history).toMatchObject([{ status: 'failed', message: '播放器不可用' }])
})
