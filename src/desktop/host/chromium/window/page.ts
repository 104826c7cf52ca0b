import type { PageId, WindowOptions } from '../../host'
import type { PageTarget } from '../browser/browser'
import type { Session } from '../browser/connection'
import type { Scripts } from '../scripts'
import { BridgeEnd, type Channels } from './bridge-end'
import { type DocumentEvents, Documents } from './documents'
import { type RequestRules, ruleRequests } from './requests'

export interface PageParts {
  page: PageId
  options: Pick<WindowOptions, 'bridge' | 'escapeLeavesFullScreen' | 'developerTools'>
  scripts: Scripts
  channels: Channels
  headers: RequestRules['headers']
  mayNavigate(address: string, topFrame: boolean): boolean
  documents: DocumentEvents
  /** What the watcher beside the page tells. */
  watched(text: string, context: number): void
  report: (message: string, error: unknown) => void
}

export interface LivePage {
  /** The browser's name for it. */
  readonly id: string
  readonly session: Session
  readonly documents: Documents
  readonly bridge: BridgeEnd | null
  readonly windowId: number
}

const WATCHER_WORLD = 'window host'

/** Puts the host's scripts and rules in place before the page loads anything. */
export async function preparePage(target: PageTarget, parts: PageParts): Promise<LivePage> {
  const { session } = target
  const { scripts, options, page, channels, report } = parts
  const documents = new Documents(session, parts.documents)
  const bridge = options.bridge
    ? new BridgeEnd({ session, page, documents, channels, scripts, report })
    : null

  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name === scripts.watcherBinding) parts.watched(payload, executionContextId)
  })
  session.on('Runtime.consoleAPICalled', ({ type, args }) => {
    if (type !== 'error') return
    const words = args.map((value) => value.description ?? String(value.value))
    report(`The page reports: ${words.join(' ')}`, undefined)
  })
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) =>
    report(`The page failed: ${exception?.description ?? text}`, undefined),
  )

  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const worker = target.worker(sessionId)
    bridge?.addWorker(worker, targetInfo.url)
    worker.call('Runtime.runIfWaitingForDebugger').catch(() => {})
  })

  const ready: Promise<unknown>[] = [
    session.call('Page.enable'),
    session.call('Page.setLifecycleEventsEnabled', { enabled: true }),
    session.call('Runtime.enable'),
    session.call('Runtime.addBinding', {
      name: scripts.watcherBinding,
      executionContextName: WATCHER_WORLD,
    }),
    session.call('Page.addScriptToEvaluateOnNewDocument', {
      worldName: WATCHER_WORLD,
      source: scripts.watcher(options),
      runImmediately: true,
    }),
    ruleRequests(
      session,
      page,
      {
        headers: parts.headers,
        mayNavigate: (address, frameId) => {
          const top = documents.isTop(frameId)
          if (documents.expected === address || parts.mayNavigate(address, top)) return true
          if (top) documents.stay()
          return false
        },
        script: (address) => (new URL(address).pathname === scripts.carrierPath ? scripts.carrier() : null),
      },
      report,
    ),
  ]
  if (options.bridge) {
    const { script, arguments: given } = options.bridge
    const start = { platform: process.platform, arch: process.arch, arguments: given }
    ready.push(
      session.call('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        // Processors of the audio thread stand still as well, and with them any output that is exchanged.
        filter: [{ type: 'worker' }, { type: 'worklet' }],
      }),
      session.call('Runtime.addBinding', { name: scripts.linkBinding }),
      session.call('Page.addScriptToEvaluateOnNewDocument', { source: scripts.bridge(script, start) }),
    )
  }
  const found = session.call('Browser.getWindowForTarget', {})
  if (target.waiting) ready.push(session.call('Runtime.runIfWaitingForDebugger'))
  const [{ windowId }] = await Promise.all([found, ...ready])
  return { session, documents, bridge, id: target.id, windowId }
}
