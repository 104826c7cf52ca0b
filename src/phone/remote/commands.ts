import { EXPIRED } from '#shared/remote/expired'
import type { RemoteAction } from '#shared/remote/records'
import { actionId } from '../common/action-id'
import type { Computer } from './computer'
import { isConnected, isFree, type Message, type RemotePage } from './page'
import type { Polls } from './polls'

/** What a part of the page asks for; show and name of the command are added. */
export type Command<Action = RemoteAction> = Action extends unknown
  ? Omit<Action, 'id' | 'projectId'> & { readonly projectId?: string }
  : never

export interface Commands {
  /**
   * Sends one command. True when the computer accepted it, and the page shows what came of it. What failed is never
   * sent again by the page.
   */
  send(command: Command): Promise<boolean>
}

type Types = ReadonlySet<RemoteAction['type']>
/** After these another card stands on the page. */
const CHOOSING: Types = new Set(['select', 'play', 'next', 'previous', 'project'])
const STEPS: Types = new Set(['next', 'previous'])
const STOPS: Types = new Set(['stop', 'stopEsc'])
/**
 * A shaking finger taps again within this time, and would skip a card that nobody has seen. It begins with the answer,
 * however slow the network is: the computer takes steps within half a second for those of two people who mean the same.
 */
const STEADY_MS = 500
/** On a slow network the page says that a command is still on its way: the last news would be taken for its answer. */
const SLOW_MS = 400

export function failed(error: unknown): Message {
  const failure = (error as Error).message
  // That one ends with the same advice.
  const text = failure === EXPIRED ? '{0}。' : '{0}。请确认电脑状态后再操作。'
  return { text, failure, isError: true }
}

export function createCommands(page: RemotePage, computer: Computer, polls: Polls): Commands {
  /** A stop overtakes what waits: what comes of that is no news any more. */
  let newest = ''
  /** The card that was tapped last while the newest command awaited its answer. */
  let waiting: Command | null = null

  /** A stop waits for nothing but the computer. */
  function mayGo(type: RemoteAction['type']): boolean {
    const { view } = page
    if (STOPS.has(type)) return isConnected(view) && !view.writing
    // Who taps a card and then "play" means that card, however long the computer takes to select it.
    if (type === 'play' && view.tapped !== '') return isConnected(view) && !view.writing
    return isFree(view) && !(view.settling && STEPS.has(type))
  }

  return {
    async send(command) {
      const { type } = command
      const projectId = page.view.state?.projectId ?? ''
      if (!mayGo(type)) {
        // It is told next, since "play" after it means that card.
        const { sending, writing, tapped } = page.view
        if (command.type === 'select' && sending && !writing) {
          waiting = { projectId, ...command }
          if (tapped) page.set({ tapped: command.trackId })
        }
        return false
      }
      const id = actionId()
      newest = id
      waiting = null
      const tell = (news: Partial<RemotePage['view']>) => newest === id && page.set(news)
      const tapped = command.type === 'select' ? command.trackId : ''
      page.set({ sending: true, tapped, ...(CHOOSING.has(type) && { settling: true }) })
      const slow = setTimeout(() => tell({ message: { text: '正在发送…' } }), SLOW_MS)
      try {
        await computer.act({ projectId, ...command, id } as RemoteAction)
      } catch (error) {
        tell({ sending: false, settling: false, tapped: '', message: failed(error) })
        void polls.refresh()
        return false
      } finally {
        clearTimeout(slow)
      }
      const next = newest === id && page.view.sending ? waiting : null
      tell({ sending: false, message: { text: '电脑已接收控制指令' } })
      if (next) void this.send(next)
      const steady = STEPS.has(type) && new Promise((resolve) => setTimeout(resolve, STEADY_MS))
      await Promise.all([polls.refreshWhole(), steady])
      tell({ settling: false, tapped: '' })
      return true
    },
  }
}
