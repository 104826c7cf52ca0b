import { event, request } from '#shared/bridge/kinds'
import { stored } from '#shared/settings/bridge'
import type { ScheduleSettings } from './records'
import type { ScheduleAck, ScheduleStatus, ScheduleTrigger } from './service'

export const scheduleBridge = {
  ombrixProSchedule: {
    /** Whether the page takes triggers. */
    ready: request<(ready: boolean) => ScheduleStatus>('pro-schedule:ready', {
      send: (ready) => [ready === true],
    }),
    status: request<() => ScheduleStatus>('pro-schedule:status'),
    /** Asks the operator first. */
    resetClock: request<() => ScheduleStatus>('pro-schedule:reset-clock'),
    /** False when that trigger waits for no answer any more. */
    ack: request<(id: string, result: ScheduleAck) => boolean>('pro-schedule:ack'),
    onTrigger: event<(trigger: ScheduleTrigger) => void>('pro-schedule:trigger'),
    onStatus: event<(status: ScheduleStatus) => void>('pro-schedule:status'),
  },
  settings: { schedule: stored<ScheduleSettings>() },
}
