import { expect, test } from 'vitest'
import { mediaAddress } from '#shared/media/address'
import type { ShowExportPayload } from '#shared/packages/records'
import type { ScheduleRule } from '#shared/schedule/records'
import type { ScheduleAck } from '#shared/schedule/service'
import { testRule } from '#shared/testing/schedule'
import { createTestDesktop } from '../testing/desktop'
import { go, type TestCard, testLibrary, testShow } from '../testing/player'

const STATUS = { clockResetRequired: false, claimedThrough: 0, ready: true, enabled: true, history: [] }
const HOLD = { monitor: { enabled: true, deviceId: 'phones' } }

interface Options {
  cards?: readonly TestCard[]
  rules?: readonly ScheduleRule[]
  /** What the settings file of the monitor output holds. */
  monitor?: object
  /** Of files that the desktop half has. */
  check?: () => Promise<never>
}

/** A player with plans, and a desktop half that rings for them. */
async function withPlans({ cards = [{ name: 'song' }], rules = [testRule()], monitor, check }: Options = {}) {
  const answers: ScheduleAck[] = []
  const ready: boolean[] = []
  const saved: unknown[] = []
  const stored = { schedule: { enabled: true, rules }, monitor }
  const desktop = createTestDesktop(testLibrary([testShow(cards)]), {
    'ombrixProSettings.get': (key) => stored[key as 'schedule'] ?? null,
    'ombrixProSettings.set': (key, value) => {
      if (key === 'schedule') saved.push(value)
      return { ok: true }
    },
    'ombrixProSchedule.ready': (value) => {
      ready.push(value)
      return STATUS
    },
    'ombrixProSchedule.ack': (_id, answer) => {
      answers.push(answer)
      return true
    },
    ...(check && { 'ombrixDesktop.inspectAudioAsset': check }),
  })
  const player = await go({ desktop: desktop.bridge, devices: ['phones'] })
  let id = 0
  const ring = (fields: Partial<ScheduleRule> = {}, late = 0) => {
    id += 1
    const at = player.env.wallClock() - late
    desktop.emit('ombrixProSchedule.onTrigger', {
      ...{ id: `trigger-${id}`, at, expiresAt: at + 2500, rule: testRule({ title: 'Plan', ...fields }) },
    })
  }
  /** Rings, and gives the player half a second. */
  const due = async (fields: Partial<ScheduleRule> = {}, late = 0) => {
    ring(fields, late)
    await player.advance(0.5)
    return answers.at(-1)
  }
  return { player, desktop, ring, due, answers, ready, saved }
}

const skipped = (message: string) => ({ status: 'skipped', message })

test('a plan plays its card, its category once or for ever, and only in the hall', async () => {
  const cards = [
    { name: 'a', cueOut: 3, slot: 1, loop: true },
    { name: 'ears', monitorOutput: true, slot: 0 },
    { name: 'b', cueOut: 3, slot: 2, solo: false },
  ]
  const { player, due, ready } = await withPlans({ cards, ...HOLD })
  expect(ready).toEqual([true])
  expect(await due({ trackId: 'b' })).toEqual({ status: 'played', message: 'b' })
  expect(player.store.get().infoNotice).toBe('定时播放：b')
  await player.advance(4)
  expect([player.heard(), player.store.get().scheduledRun]).toEqual([{}, null])

  expect(await due({ mode: 'sequence' })).toEqual({ status: 'played', message: '分类计划已开始，共 2 首' })
  expect([player.heard(), player.derived.comingCard().title]).toEqual([{ a: 1 }, 'b'])
  await player.advance(3)
  expect(player.heard()).toEqual({ b: 1 })
  await player.advance(3)
  expect([player.heard(), player.heard('phones'), player.store.get().scheduledRun]).toEqual([{}, {}, null])

  await due({ mode: 'loop' })
  const order: string[] = []
  for (let pass = 0; pass < 4; pass += 1) {
    order.push(...Object.keys(player.heard()))
    await player.advance(3.1)
  }
  expect(order).toEqual(['a', 'b', 'a', 'b'])
  await player.press('Escape')
  await player.advance(5)
  expect(player.heard()).toEqual({})
})

test('other music is left alone or stopped at once, as the plan says; a cue that is being checked is music', async () => {
  const { player, due } = await withPlans({
    cards: [{ name: 'song' }, { name: 'cue', fadeOut: 5, solo: false }],
  })
  await player.open('cue')
  expect(await due()).toEqual(skipped('已有音乐播放，按计划跳过'))
  expect(player.heard()).toEqual({ cue: 1 })
  expect(player.store.get().infoNotice).toBeNull()
  expect(await due({ conflict: 'replace' })).toMatchObject({ status: 'played' })
  expect(player.heard()).toEqual({ song: 1 })

  await player.press('Escape')
  const [cue] = player.store.get().projects[0]!.tracks.filter(({ id }) => id === 'cue')
  const place = player.ops.reservePlaybackStart([cue!])
  expect(await due()).toEqual(skipped('已有音乐播放，按计划跳过'))
  expect(place?.isCurrent('cue')).toBe(true)
})

test('between plans the priority decides, and a silent run blocks nobody', async () => {
  const cards = [{ name: 'song' }, { name: 'gong' }]
  const { player, ring, due, answers } = await withPlans({ cards })
  await due({ priority: 5 })
  const refused = '计划“Plan”正在播放（优先级 5），本计划优先级 5，已跳过'
  expect(await due({ trackId: 'gong', conflict: 'replace' })).toEqual(skipped(refused))
  await due({ trackId: 'gong', priority: 6 })
  expect(player.heard()).toEqual({ gong: 1 })
  await player.press('Space')
  expect(await due({ priority: 1 })).toMatchObject({ status: 'played' })

  await player.press('Escape')
  ring({ priority: 5 })
  ring({ priority: 5, trackId: 'gong' })
  await player.advance(0.5)
  expect([
    player.heard(),
    answers
      .slice(-2)
      .map(({ status }) => status)
      .sort(),
  ]).toEqual([{ song: 1 }, ['played', 'skipped']])
})

test('a plan whose card is still being checked gives way to a more important one, and to no other', async () => {
  const cards = [{ name: 'unchecked', mediaId: 'a'.repeat(64), src: undefined }, { name: 'gong' }]
  const { player, ring, due } = await withPlans({ cards, check: () => new Promise(() => {}) })
  player.audio.files.set(mediaAddress('a'.repeat(64)), { errorCode: 4 })
  ring({ trackId: 'unchecked', priority: 5 })
  expect(await due({ trackId: 'gong', priority: 5 })).toEqual(skipped('已有更高或相同优先级计划正在准备'))
  expect(await due({ trackId: 'gong', priority: 6 })).toEqual({ status: 'played', message: 'gong' })
})

test('whoever takes over the hall ends the run; a marker’s card and the ears don’t', async () => {
  const cards = [
    { name: 'a', cueOut: 5 },
    { name: 'b', cueOut: 5 },
    { name: 'ears', monitorOutput: true },
  ]
  const { player, due } = await withPlans({ cards, ...HOLD })
  const run = async () => {
    await player.press('Escape')
    await due({ mode: 'sequence' })
  }
  await run()
  await player.open('ears')
  await player.advance(5)
  expect([player.heard(), player.heard('phones')]).toEqual([{ b: 1 }, { ears: 1 }])
  await run()
  await player.press('Space')
  await player.press('Space')
  await player.advance(6)
  expect(player.heard()).toEqual({})
  await run()
  player.store.set({
    projects: player.store.get().projects.map((show) => ({
      ...show,
      tracks: show.tracks.filter(({ id }) => id !== 'a'),
    })),
  })
  expect(player.store.get().scheduledRun).toBeNull()
})

test('a key that is pressed just as a plan begins leaves its song playing; between two songs it pauses', async () => {
  const cards = ['song', 'next'].map((name, slot) => ({ name, slot, cueOut: 5 }))
  const { player, ring } = await withPlans({ cards })
  player.env.preferences.set({ postFadeOut: true })
  player.select('song')
  for (const key of ['Enter', 'Space']) {
    await player.press('Escape')
    ring({ mode: 'sequence' })
    await player.advance(0.2)
    await player.press(key)
    await player.advance(1)
    expect(player.heard()).toEqual({ song: 1 })
  }
  await player.advance(4)
  expect(player.heard()).toEqual({ next: 1 })
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({})
})

test('who steps just as a plan begins goes to the song that was told before; later, from that of the plan', async () => {
  const cards = ['a', 'b', 'plan', 'd'].map((name, slot) => ({ name, slot }))
  const { player, ring, due } = await withPlans({ cards })
  await player.open('a')
  await player.advance(1)
  ring({ trackId: 'plan', conflict: 'replace' })
  await player.advance(0.3)
  expect(player.heard()).toEqual({ plan: 1 })
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
  await due({ trackId: 'plan', conflict: 'replace' })
  await player.advance(0.2)
  await player.press('PageDown')
  await player.advance(1)
  expect(player.heard()).toEqual({ d: 1 })
})

test('a damaged file is passed over, at the start and in the middle', async () => {
  const cards = ['bad', 'a', 'worse', 'b'].map((name, slot) => ({ name, slot, cueOut: 3 }))
  const { player, due } = await withPlans({ cards })
  for (const name of ['bad', 'worse']) player.audio.files.set(player.card(name).src!, { errorCode: 4 })
  expect(await due({ mode: 'loop' })).toMatchObject({ status: 'played' })
  expect(player.heard()).toEqual({ a: 1 })
  await player.advance(3.2)
  expect(player.heard()).toEqual({ b: 1 })
})

test('a locked show plays its plans, and five cards for the ears leave no place for one more', async () => {
  const ears = Array.from({ length: 5 }, (_, at) => ({ name: `ear ${at}`, monitorOutput: true, solo: false }))
  const { player, due } = await withPlans({ cards: [{ name: 'song' }, ...ears], ...HOLD })
  player.store.set({ showLocked: true })
  expect(await due()).toMatchObject({ status: 'played' })
  await player.press('Escape')
  for (const { name } of ears) await player.open(name)
  await player.advance(0.5)
  expect(await due()).toEqual(skipped('最多同时播放5首音乐，请减少本次播放曲目或先停止部分音乐。'))
  expect(Object.keys(player.heard('phones'))).toHaveLength(5)
})

test('what is late, refused or gone is not played, and both the operator and the history hear why', async () => {
  const { player, due, desktop } = await withPlans({
    cards: [{ name: 'song' }, { name: 'ears', monitorOutput: true }],
    ...HOLD,
  })
  expect(await due({}, 3000)).toEqual(skipped('指令已过期，未补播'))
  expect(await due({ trackId: 'gone' })).toEqual(skipped('目标演出、分类或曲目不可用'))
  expect(player.store.get().infoNotice).toBe('计划“Plan”未播放：目标演出、分类或曲目不可用')
  expect(await due({ trackId: 'ears' })).toEqual(
    skipped('目标曲目已分配监听通道或监听设置尚未就绪，本计划未启动'),
  )
  const stop = player.guards.add({
    start: (_track, _phase, by) => (by === 'schedule' ? { message: '时间码正在跟随' } : null),
  })
  expect(await due()).toEqual(skipped('时间码正在跟随'))
  stop()
  desktop.emit('ombrixDesktop.onProjectStoragePrepareRestart', undefined)
  expect(await due()).toEqual(skipped('正在准备迁移，请稍候'))
  expect(player.heard()).toEqual({})
})

test('a package or music that is only chosen holds no plan back; an export and an import of music do', async () => {
  const { player, desktop, due } = await withPlans()
  let exported: ShowExportPayload | undefined
  const busy = skipped('音频处理或导入导出进行中')
  desktop.answer({
    'ombrixDesktop.previewShowExport': () => ({
      projects: [],
      sections: [],
      projectCount: 0,
      trackCount: 0,
      availableSections: [],
    }),
    'ombrixDesktop.exportShow': (payload) => {
      exported = payload
      return new Promise(() => {})
    },
  })
  await player.packages.prepareShowExport()
  expect(await due()).toMatchObject({ status: 'played' })
  await player.press('Escape')
  const run = player.ops.beginImportSession('choosing')
  expect(await due()).toMatchObject({ status: 'played' })
  await player.press('Escape')
  run.session.update({ phase: 'copying' })
  expect(await due()).toEqual(busy)
  player.store.set({ importBusy: false })
  void player.packages.exportActiveShow({ projectIndices: [0], settingsSections: [] })
  expect(await due()).toMatchObject({ status: 'played' })
  await player.press('Escape')
  const { transferId } = exported!
  desktop.emit('ombrixDesktop.onShowPackageProgress', { transferId, operation: 'export', phase: 'packing' })
  expect(await due()).toEqual(busy)
})

test('typing holds at once; targets that are gone are cleared, but not while other shows stand in', async () => {
  const { player, saved } = await withPlans()
  const { plans, change } = player.schedule
  const rules = () => plans.get().value.rules
  change({ enabled: true, rules: [...rules(), testRule({ id: 'gala', trackId: 'song' })] })
  expect(rules()).toHaveLength(2)
  await player.advance(1)
  expect(saved).toMatchObject([{ rules: [{ id: 'rule' }, { id: 'gala' }] }])

  const following = player.guards.add({ effects: () => true })
  const own = player.store.get().projects
  player.store.set({ projects: [{ ...own[0]!, id: 'of the host', tracks: [] }] })
  expect(rules()).toMatchObject([{ projectId: 'show' }, { projectId: 'show' }])
  player.store.set({ projects: own })
  following()
  player.store.set({ projects: [{ ...own[0]!, tracks: [] }] })
  expect(rules()).toMatchObject([{ trackId: '', categoryId: 'category' }, { trackId: '' }])
})

test('a plan that is taken back stays silent, also when that can’t be saved', async () => {
  const { player, desktop, due } = await withPlans()
  desktop.answer({ 'ombrixProSettings.set': () => Promise.reject(new Error('disk full')) })
  const change = async (enabled: boolean, fields: Partial<ScheduleRule> = {}) => {
    player.schedule.change({ enabled, rules: [testRule(fields)] })
    await player.advance(1)
    return due()
  }
  expect(await change(false)).toEqual(skipped('计划已变更、关闭或过期'))
  expect(await change(true, { time: '21:00:00' })).toEqual(skipped('计划已变更、关闭或过期'))
  expect(await change(true, { title: 'Gala' })).toMatchObject({ status: 'played' })
})

test('an unreadable library or unreadable plans take no start and lose no target', async () => {
  for (const [broken, told] of [
    ['ombrixDesktop.loadState', [false]],
    ['ombrixProSettings.get', []],
  ] as const) {
    const asked: unknown[] = []
    const desktop = createTestDesktop(testLibrary([testShow([{ name: 'song' }])]), {
      'ombrixProSettings.get': (key) => (key === 'schedule' ? { enabled: true, rules: [testRule()] } : null),
      'ombrixProSettings.set': (key) => {
        asked.push(key)
        return { ok: true }
      },
      'ombrixProSchedule.ready': (ready) => {
        asked.push(ready)
        return STATUS
      },
      [broken]: () => Promise.reject(new Error('unreadable')),
    })
    const player = await go({ desktop: desktop.bridge })
    desktop.emit('ombrixProSchedule.onTrigger', {
      ...{
        id: 'one',
        at: player.env.wallClock(),
        expiresAt: player.env.wallClock() + 2500,
        rule: testRule(),
      },
    })
    await player.advance(1)
    expect([asked, player.heard()]).toEqual([told, {}])
  }
})
