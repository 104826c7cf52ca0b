import { event, local, request } from '#shared/bridge/kinds'
import { isRecord } from '#shared/values'
import type { PhoneMonitorSnapshot, PublishedState, RemoteAction, RemoteStatus } from './records'

/** Milliseconds since the epoch, both. */
export interface CommandTime {
  tappedAt: number
  expiresAt: number
}

export interface RemoteActionDispatch extends CommandTime {
  dispatchId: string
  action: RemoteAction
}

/** Why no phone can be let in with the old links. The panel offers a new one when it reads this. */
export const DAMAGED_LINKS = '遥控连接记录损坏，请新建链接后重试。'

/** What a phone is told of its action. */
export type RemoteActionResult = { ok: true } | { ok: false; message: string }

export interface Activity {
  active: boolean
}

function readActivity(value: unknown): [Activity] {
  return [{ active: isRecord(value) && value.active === true }]
}

export const remoteBridge = {
  ombrixProRemote: {
    start: request<(options?: { internet?: boolean; renew?: boolean }) => RemoteStatus>('pro-remote:start', {
      send: (options) => [{ internet: options?.internet === true, renew: options?.renew === true }],
      restart: 'start',
    }),
    stop: request<() => RemoteStatus>('pro-remote:stop'),
    getStatus: request<() => RemoteStatus>('pro-remote:status'),
    publishState: request<(state: PublishedState) => { ok: true }>('pro-remote:state'),
    publishMonitor: request<(frame: PhoneMonitorSnapshot) => { ok: boolean }>('pro-remote:monitor'),
    onMonitorInterest: event<(interest: Activity) => void>('pro-remote:monitor-interest', {
      needsFunction: '监控处理器无效',
      receive: readActivity,
    }),
    onInteraction: event<(interaction: Activity) => void>('pro-remote:interaction', {
      needsFunction: '远程控制处理器无效',
      receive: readActivity,
    }),
    /** The phone learns how each action ended, whatever the handler does. */
    onAction: local<(handler: (action: RemoteAction, time: CommandTime) => unknown) => () => void>(),
  },
  relays: {
    action: event<(dispatch: RemoteActionDispatch) => void>('pro-remote:action'),
    claimAction: request<(dispatchId: string) => boolean>('pro-remote:claim', { restart: 'start' }),
    acknowledgeAction: request<(dispatchId: string, result: RemoteActionResult) => boolean>('pro-remote:ack'),
  },
}
