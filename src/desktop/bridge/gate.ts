import type { WhileClosing } from '#shared/bridge/kinds'
import {
  type MessageHandler,
  type MessageName,
  OPERATIONS,
  type RequestHandler,
  type RequestName,
} from '#shared/bridge/table'
import type { AudioFailure } from '#shared/media/records'
import type { DesktopContext } from '../context'
import type { HostWindow } from '../host/host'
import { t } from '../text/localization'
import { assertTrustedSender } from './trusted-sender'

/** The window whose page asks; always the main one. */
export type Sender = HostWindow

/** What a subject serves, by the names of the operations. */
export type Operations = {
  readonly [Name in RequestName]?: RequestHandler<Name, Sender>
} & {
  readonly [Name in MessageName]?: MessageHandler<Name, Sender>
}

type Gatekeeper = Pick<DesktopContext, 'host' | 'mainWindow' | 'server' | 'closing' | 'restartGate'>
type Handler = (sender: Sender, ...args: unknown[]) => unknown

/**
 * Connects every operation of the bridge's table with whoever serves it, behind one gate. An operation
 * that nobody serves exists too, and says so.
 */
export function registerOperations(context: Gatekeeper, groups: readonly Operations[]): void {
  const served = joinHandlers(groups)
  for (const [object, members] of Object.entries(OPERATIONS)) {
    for (const [member, operation] of Object.entries(members)) {
      const name = `${object}.${member}`
      const handler = served[name]
      if (operation.kind === 'message') {
        context.host.bridge.listen(operation.channel, (asker, ...args) => {
          handler?.(trusted(context, asker), ...args)
        })
      } else if (operation.kind === 'request' || operation.kind === 'asset') {
        const { channel, whileClosing, restart } = operation
        const deferred = operation.kind === 'asset' && operation.whileMoving === 'deferred'
        context.host.bridge.handle(channel, (asker, ...args) => {
          const sender = trusted(context, asker)
          refuseWhileClosing(context, whileClosing)
          const { restartGate } = context
          if (restartGate.active && deferred) return deferral()
          const invoke = () => {
            if (!handler) throw new Error(t('播放器没有这项功能'))
            return handler(sender, ...args)
          }
          return restartGate.run(restart, invoke)
        })
      }
    }
  }
}

function joinHandlers(groups: readonly Operations[]): Partial<Record<string, Handler>> {
  const served: Partial<Record<string, Handler>> = {}
  for (const [name, handler] of groups.flatMap((group) => Object.entries(group))) {
    if (served[name]) throw new Error(`Two subjects serve ${name}`)
    served[name] = handler as Handler
  }
  return served
}

function trusted(context: Gatekeeper, asker: Parameters<typeof assertTrustedSender>[0]): Sender {
  return assertTrustedSender(asker, { mainWindow: context.mainWindow, origin: context.server?.origin })
}

/** A move of the project data refuses by its own rules. */
function refuseWhileClosing(context: Gatekeeper, rule: WhileClosing | undefined): void {
  if (!context.closing || !rule) return
  if (rule === 'refused-unless-moving' && context.restartGate.active) return
  throw new Error(t('正在关闭窗口，请稍后重试导入或导出'))
}

/** An answer, since a rejection would lose the code. */
function deferral(): AudioFailure {
  return { ok: false, error: { code: 'preparation_deferred', message: t('正在准备迁移，请稍候') } }
}
