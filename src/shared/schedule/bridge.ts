import { event, request } from '#shared/bridge/kinds'
import { stored } from '#shared/settings/bridge'
import type { ScheduleSettings } from './records'

export const scheduleBridge = {
  ombrixProSchedule: {
    ready: request<(ready: boolean) => unknown>('pro-schedule:ready', {
      send: (ready) => [ready === true],
    }),
    status: request<() => unknown>('pro-schedule:status'),
    resetClock: request<() => unknown>('pro-schedule:reset-clock'),
    ack: request<(id: string, result: unknown) => unknown>('pro-schedule:ack'),
    onTrigger: event<(trigger: unknown) => void>('pro-schedule:trigger'),
    onStatus: event<(status: unknown) => void>('pro-schedule:status'),
  },
  settings: { schedule: stored<ScheduleSettings>() },
}
