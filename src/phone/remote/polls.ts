import type { StateReply } from '#shared/remote/records'
import { Polling } from '../common/polling'
import type { Computer } from './computer'
import { isConnected, type RemotePage, type RemoteView } from './page'
import { mergeReply, showKey } from './state'

/** So long the lists of the library may be old while only the transport is asked for. */
const WHOLE_EVERY_MS = 2000
const EXPIRED = '连接已失效，请重新扫码'

export const showsLyrics = ({ mode, lyricsChosen }: RemoteView): boolean => mode === 'prompt' && lyricsChosen

/** How long the page waits between two looks at the computer. */
export function pollDelay(view: RemoteView, isHidden: boolean): number {
  if (isHidden) return 1800
  if (view.volumeSide) return 150
  return showsLyrics(view) ? 250 : 600
}

export interface Polls {
  /** Looks at the computer now. */
  refresh(): Promise<void>
  /** Looks again when no older look is out, and at everything: what the page shows then is newer than now. */
  refreshWhole(): Promise<void>
}

export function createPolls(page: RemotePage, computer: Computer): Polls {
  const polling = new Polling({ ask, delay: () => pollDelay(page.view, document.hidden) })
  let wholeAt = Number.NEGATIVE_INFINITY

  async function ask(): Promise<void> {
    if (!computer.token) {
      polling.stop()
      const text = '此链接缺少连接凭证，请从电脑设置重新扫码。'
      return page.set({ connection: 'refused', message: { text, isError: true } })
    }
    const { view } = page
    const isQuick = !document.hidden && (view.volumeSide !== null || showsLyrics(view))
    try {
      take(
        await computer.readState({
          isQuick,
          transportOnly: isQuick && view.state !== null && performance.now() - wholeAt < WHOLE_EVERY_MS,
          textRevision: view.state?.textCuesRevision,
          lyricsRevision: view.state?.lyricsRevision,
          libraryRevision: view.state?.libraryRevision,
        }),
      )
    } catch (error) {
      const isExpired = (error as Error).message === EXPIRED
      const text = isExpired ? EXPIRED : '暂时无法连接电脑；请检查网络，电脑播放不受影响。'
      page.set({ connection: 'lost', message: { text, isError: true } })
    }
  }

  function take(reply: StateReply): void {
    const { view } = page
    if (!reply.partial) wholeAt = performance.now()
    // Without its lists, a new show would stand there empty.
    else if (showKey(view.state) !== showKey(reply)) void refreshWhole()
    const isNew = reply.available && !isConnected(view)
    page.set({
      state: mergeReply(view.state, reply),
      connection: reply.available ? 'connected' : 'unready',
      ...(isNew && { message: { text: '已连接电脑。点曲目选中，再点播放触发。' } }),
    })
  }

  async function refreshWhole(): Promise<void> {
    await polling.idle()
    wholeAt = Number.NEGATIVE_INFINITY
    await polling.refresh()
  }

  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) computer.woke()
    void polling.refresh()
  })
  window.addEventListener('pageshow', (event) => {
    if (event.persisted) void polling.refresh()
  })
  return { refresh: () => polling.refresh(), refreshWhole }
}
