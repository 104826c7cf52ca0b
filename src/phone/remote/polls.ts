import type { StateReply } from '#shared/remote/records'
import { Polling } from '../common/polling'
import type { Computer } from './computer'
import { isConnected, type RemotePage, type RemoteView } from './page'
import { mergeReply, showKey } from './state'

/** So long the lists of the library may be old while only the transport is asked for. */
const WHOLE_EVERY_MS = 2000
const EXPIRED = '连接已失效，请重新扫码'
/** An answer may still come, and nothing waits for it. */
const WITHOUT_COMPUTER = { sending: false, settling: false, tapped: '' }

export const showsLyrics = ({ mode, lyricsChosen }: RemoteView): boolean => mode === 'prompt' && lyricsChosen

/** How long the page waits between two looks at the computer. */
function pollDelay(view: RemoteView, isHidden: boolean): number {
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

  async function ask(signal: AbortSignal): Promise<void> {
    if (!computer.token) {
      polling.stop()
      const text = '此链接缺少连接凭证，请从电脑设置重新扫码。'
      return page.set({ connection: 'refused', message: { text, isError: true } })
    }
    const { view } = page
    const isQuick = !document.hidden && (view.volumeSide !== null || showsLyrics(view))
    try {
      const question = {
        isQuick,
        transportOnly: isQuick && view.state !== null && performance.now() - wholeAt < WHOLE_EVERY_MS,
        textRevision: view.state?.textCuesRevision,
        lyricsRevision: view.state?.lyricsRevision,
        libraryRevision: view.state?.libraryRevision,
      }
      take(await computer.readState(question, signal))
    } catch (error) {
      if (signal.aborted) return
      const isExpired = (error as Error).message === EXPIRED
      const text = isExpired ? EXPIRED : '暂时无法连接电脑；请检查网络，电脑播放不受影响。'
      // Told once: what a command says after that stays.
      const isTold = page.view.connection === 'lost' && !isExpired
      const message = isTold ? page.view.message : { text, isError: true }
      page.set({ ...WITHOUT_COMPUTER, connection: 'lost', message })
    }
  }

  function take(reply: StateReply): void {
    const { view } = page
    if (!reply.partial) wholeAt = performance.now()
    // Without its lists, a new show would stand there empty.
    else if (showKey(view.state) !== showKey(reply)) void refreshWhole()
    // What became of a command that the break has swallowed matters more than the end of the break.
    const isNew = reply.available && !isConnected(view) && view.message.failure === undefined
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

  /** What the page shows is from before it slept: it acts again once the computer has answered. */
  function wake(): void {
    computer.woke()
    page.set({ ...WITHOUT_COMPUTER, connection: 'connecting', message: { text: '正在连接…' } })
    polling.restart()
  }
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) void polling.refresh()
    else wake()
  })
  window.addEventListener('pageshow', (event) => event.persisted && wake())
  return { refresh: () => polling.refresh(), refreshWhole }
}
