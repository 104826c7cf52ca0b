import { join } from 'node:path'
import { normalizeSchedule } from '#shared/schedule/document'
import type { ScheduleStatus } from '#shared/schedule/service'
import { isRecord } from '#shared/values'
import type { DesktopContext } from '../context'
import type { PowerBlocker } from '../host/host'
import { SMALL } from '../settings/areas'
import { SerialQueue } from '../storage/serial-queue'
import type { Subject } from '../subject'
import { t } from '../text/localization'
import { ProScheduler } from './scheduler'

/** Rings for planned starts, as long as a page is there to play them. */
export function scheduleSubject(context: DesktopContext): Subject {
  const { host, storage, settings, folders, restartGate, log } = context
  const file = join(folders.project, 'pro-schedule-history.json')
  const changes = new SerialQueue()
  let pageReady = false
  let awake: PowerBlocker | null = null

  const scheduler = new ProScheduler({
    changes,
    now: Date.now,
    persist: (ledger) => storage.atomicWriteJson(file, ledger),
    send(trigger) {
      restartGate.assertCanStart()
      if (!context.mainWindow || context.mainWindow.destroyed) throw new Error('播放器不可用')
      context.emit('ombrixProSchedule.onTrigger', trigger)
    },
    onChange(status) {
      if (scheduler.armed) awake ??= host.power.block('application')
      else letSleep()
      context.emit('ombrixProSchedule.onStatus', status)
    },
  })
  const letSleep = () => {
    awake?.release()
    awake = null
  }
  /** While the project data is about to move, nothing may start. */
  const tellReady = () => scheduler.setReady(pageReady && !restartGate.active)

  async function start(): Promise<void> {
    scheduler.load(await storage.loadJson(file, {}, isRecord))
    host.power.on('resume', () => scheduler.resetClock())
    restartGate.waits.subscribe(tellReady)
    try {
      scheduler.configure(await settings.get('schedule'))
    } catch (error) {
      // The page can't read the plans either, and takes no start then.
      log(t('定时计划读取失败'), error)
    }
    scheduler.start()
  }

  async function resetClock(): Promise<ScheduleStatus> {
    const { mainWindow } = context
    if (!mainWindow) throw new Error(t('播放器不可用'))
    const status = scheduler.status()
    if (!status.clockResetRequired) return status
    const pressed = await host.dialogs.message({
      parent: mainWindow,
      kind: 'warning',
      title: t('定时播放'),
      message: t('确认电脑时间后重置定时播放时钟？'),
      detail: t('已执行的计划记录会保留。'),
      buttons: [t('取消'), t('重置时钟')],
      cancel: 0,
    })
    return pressed === 1 ? scheduler.confirmClockReset() : scheduler.status()
  }

  return {
    start: [{ run: start }],
    operations: {
      'ombrixProSchedule.ready': (_, ready) => {
        pageReady = ready === true
        tellReady()
        return scheduler.status()
      },
      'ombrixProSchedule.status': () => scheduler.status(),
      'ombrixProSchedule.resetClock': resetClock,
      'ombrixProSchedule.ack': (_, id, result) => scheduler.acknowledge(id, result),
    },
    settings: [
      {
        key: 'schedule',
        maxBytes: SMALL,
        tooMuch: '计划和例外日期过多，请删减',
        normaliseWrite: normalizeSchedule,
        normaliseRead: (value) => value && { ...normalizeSchedule(value) },
        taken: (plans) => void scheduler.configure(plans),
      },
    ],
    pageEndings: [
      {
        on: ['closed', 'documentStart', 'pageGone'],
        run() {
          pageReady = false
          tellReady()
        },
      },
    ],
    closing: { queues: [changes] },
    quit: {
      steps: [
        {
          run() {
            scheduler.stop()
            letSleep()
          },
        },
      ],
    },
  }
}
