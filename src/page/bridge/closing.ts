import { relays } from '#shared/bridge/table'
import type { PageLink } from '#shared/host/page-link'
import { failureText } from '#shared/text/failure-text'
import type { CloseFlushResult } from '#shared/windows/bridge'

/**
 * Answers the desktop half when it wants to close the window. Without a handler there is nothing to
 * save, and the close may go on.
 */
export function answerCloseFlush(link: PageLink): (save: () => unknown) => () => void {
  let current: (() => unknown) | undefined

  link.on(relays.closeFlush.channel, async (requestId) => {
    if (typeof requestId !== 'string') return
    let result: CloseFlushResult = { ok: true }
    try {
      const lost = await current?.()
      if (lost && typeof lost === 'string') result = { ok: true, lost }
    } catch (error) {
      result = { ok: false, message: failureText(error) || '最新修改未能保存' }
    }
    // The window may be gone as soon as the answer has arrived.
    await link.request(relays.closeFlushed.channel, requestId, result).catch(() => {})
  })

  return (save) => {
    if (typeof save !== 'function') throw new TypeError('关闭保存处理器无效')
    current = save
    return () => {
      if (current === save) current = undefined
    }
  }
}
