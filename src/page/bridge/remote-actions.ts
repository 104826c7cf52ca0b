import { relays } from '#shared/bridge/table'
import type { PageLink } from '#shared/host/page-link'
import type { CommandTime, RemoteActionDispatch, RemoteActionResult } from '#shared/remote/bridge'
import { EXPIRED } from '#shared/remote/expired'
import type { RemoteAction } from '#shared/remote/records'
import { failureText } from '#shared/text/failure-text'
import { isRecord } from '#shared/values'

function readDispatch(value: unknown): RemoteActionDispatch | null {
  if (!isRecord(value) || typeof value.dispatchId !== 'string') return null
  if (typeof value.expiresAt !== 'number' || !Number.isFinite(value.expiresAt)) return null
  return value.action ? (value as unknown as RemoteActionDispatch) : null
}

/** An action is claimed before it runs, since it may have waited while it ran out; its outcome is always told. */
export function receiveRemoteActions(link: PageLink, wallClock: () => number) {
  return (handler: (action: RemoteAction, time: CommandTime) => unknown): (() => void) => {
    if (typeof handler !== 'function') throw new TypeError('远程控制处理器无效')
    return link.on(relays.action.channel, async (value) => {
      const dispatch = readDispatch(value)
      if (!dispatch) return
      const acknowledge = (result: RemoteActionResult) =>
        link.request(relays.acknowledgeAction.channel, dispatch.dispatchId, result)
      try {
        const claimed = await link.request(relays.claimAction.channel, dispatch.dispatchId)
        if (claimed !== true || wallClock() >= dispatch.expiresAt) {
          throw new Error(EXPIRED)
        }
        await handler(dispatch.action, dispatch)
        await acknowledge({ ok: true })
      } catch (error) {
        await acknowledge({ ok: false, message: failureText(error) || '指令执行失败' }).catch(() => {})
      }
    })
  }
}
