import { type Observable, observable } from '#shared/observable'
import { isSameStart } from '#shared/schedule/days'
import { normalizeSchedule } from '#shared/schedule/document'
import type { ScheduleRule, ScheduleSettings } from '#shared/schedule/records'
import type { ScheduleAck, ScheduleStatus, ScheduleTrigger } from '#shared/schedule/service'
import { reconcileScheduleTargets } from '#shared/schedule/targets'
import { failureText } from '#shared/text/failure-text'
import type { Player } from '../player/player'
import { createSettings, type SettingsState } from '../settings/stored-settings'
import { checkPlannedCards } from './check-ahead'
import { createTriggerRun } from './trigger-run'

/** Planned playback as the page knows it: the plans, and what has become of those that came due. */
export interface Schedule {
  readonly plans: Observable<SettingsState<ScheduleSettings>>
  /** In force at once, and saved behind it. */
  change(plans: ScheduleSettings): void
  readonly status: Observable<ScheduleStatus>
  /** A source text; empty while nothing is wrong. */
  readonly error: Observable<string>
}

const NOTHING_YET: ScheduleStatus = {
  clockResetRequired: false,
  claimedThrough: 0,
  ready: false,
  enabled: false,
  history: [],
}

export function createSchedule(player: Player): Schedule {
  const { store, guards, ops, scope } = player
  const service = player.desktop?.ombrixProSchedule
  const settings = createSettings(player, {
    key: 'schedule',
    normalise: normalizeSchedule,
    texts: { notRead: '定时计划读取失败', notSaved: '定时计划保存失败：{0}' },
    browser: { refusal: '定时服务不可用' },
    saveBehind: player,
  })
  scope.add(() => settings.dispose())
  const status = observable(NOTHING_YET)
  const error = observable('')
  const tell = (text: string) => () => error.set(text)
  scope.add(
    settings.state.subscribe(() => {
      const { error: text } = settings.state.get()
      // Nobody looks at the plans when they can't be read, or come with a show.
      if (text && text !== error.get()) ops.notify(text, 'error')
      error.set(text)
    }),
  )

  const runScheduledEvent = createTriggerRun(player)
  /** The library is back, and the plans are those that the operator has made. */
  const isReady = () => store.get().restore === 'done' && settings.state.get().known

  /** The desktop half goes by the plans that were saved last: the operator's may still be on their way, or stay here. */
  function isTakenBack(rule: ScheduleRule): boolean {
    const { value, saving, error: notSaved } = settings.state.get()
    const isSaved = !saving && notSaved === ''
    return !isSaved && !(value.enabled && value.rules.some((now) => isSameStart(now, rule)))
  }

  async function answer(trigger: ScheduleTrigger): Promise<ScheduleAck> {
    if (isTakenBack(trigger.rule)) return { status: 'skipped', message: '计划已变更、关闭或过期' }
    try {
      return await runScheduledEvent(trigger)
    } catch (failure) {
      return { status: 'failed', message: failureText(failure) || '播放失败' }
    }
  }

  let told: boolean | null = null
  /** The answer is also for a page that can take no start: it shows what has become of the plans. */
  function tellReady(): void {
    const isSettled = store.get().restore !== 'running' && settings.state.get().known
    if (!service || !isSettled || told === isReady()) return
    told = isReady()
    service.ready(told).then((now) => status.set(now), tell('定时服务不可用'))
  }

  /** Plans whose targets are gone say so, but never while other shows stand in for those of this computer. */
  function cleanUp(): void {
    if (!isReady() || guards.effects()) return
    const plans = settings.state.get().value
    const next = reconcileScheduleTargets(plans, store.get().projects)
    if (next !== plans) void settings.change(next)
  }

  const follow = () => {
    tellReady()
    cleanUp()
  }
  if (service) {
    scope.add(service.onStatus((next) => status.set(next)))
    scope.add(
      service.onTrigger((trigger) => {
        if (!isReady()) return
        void answer(trigger).then((result) => service.ack(trigger.id, result).catch(tell('执行记录保存失败')))
      }),
    )
  }
  scope.add(settings.state.subscribe(follow))
  store.watch((state) => state.restore, follow)
  store.watch((state) => state.projects, follow)
  store.watch((state) => state.guardsRevision, follow)
  checkPlannedCards(player, settings.state)

  return { plans: settings.state, status, error, change: (plans) => void settings.change(plans) }
}
