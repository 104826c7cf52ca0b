import type { RemoteAction } from '#shared/remote/records'
import { actionId } from '../common/action-id'
import type { Computer } from './computer'
import { isFree, type RemotePage } from './page'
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

/** After these another card stands on the page. */
const CHOOSING = new Set<RemoteAction['type']>(['select', 'play', 'next', 'previous', 'project'])
const STEPS = new Set<RemoteAction['type']>(['next', 'previous'])

export const failed = (error: unknown) => ({
  text: '{0}。请确认电脑状态后再操作。',
  failure: (error as Error).message,
  isError: true,
})

export function createCommands(page: RemotePage, computer: Computer, polls: Polls): Commands {
  return {
    async send(command) {
      // A second tap of a shaking finger would skip a card.
      if (!isFree(page.view) || (page.view.settling && STEPS.has(command.type))) return false
      const projectId = page.view.state?.projectId ?? ''
      const chooses = CHOOSING.has(command.type)
      page.set({ sending: true, ...(chooses && { settling: true }) })
      try {
        await computer.act({ projectId, ...command, id: actionId() } as RemoteAction)
        page.set({ sending: false, message: { text: '电脑已接收控制指令' } })
      } catch (error) {
        page.set({ sending: false, ...(chooses && { settling: false }), message: failed(error) })
        return false
      }
      await polls.refreshWhole()
      if (chooses) page.set({ settling: false })
      return true
    },
  }
}
