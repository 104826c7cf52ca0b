import {
  type DesktopBridge,
  type EventName,
  type EventValue,
  operation,
  type RequestAnswer,
  type RequestArgs,
  type RequestName,
} from '#shared/bridge/table'
import { type PageLink, refusalPrefix } from '#shared/host/page-link'
import { thrownText } from '#shared/text/failure-text'
import { type BridgeSurroundings, createBridge } from './client'

/** How a test stands in for the desktop half, by the names of the operations. */
export type Answers = {
  [Name in RequestName]?: (...args: RequestArgs<Name>) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>
}

export interface JoinedBridge {
  readonly bridge: DesktopBridge
  /** Every request and message so far, as the name of its operation, or its channel, and the arguments. */
  readonly asked: [channel: string, ...args: unknown[]][]
  /** Changes what the desktop half answers from now on. */
  answer(answers: Answers): void
  /** An event of the desktop half. */
  emit<Name extends EventName>(name: Name, value: EventValue<Name>): void
}

export interface JoinedOptions extends Partial<BridgeSurroundings> {
  platform?: string
  arch?: string
  startArguments?: readonly string[]
  pathsOf?: PageLink['pathsOf']
}

/**
 * The real page end of the bridge in front of a desktop half that a test plays. Everything crosses as a
 * copy of plain data, and a refusal arrives with its prefix, as in the running program.
 */
export function createJoinedBridge(answers: Answers = {}, options: JoinedOptions = {}): JoinedBridge {
  const asked: JoinedBridge['asked'] = []
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  const listeners = new Map<string, Set<(value: unknown) => void>>()

  const answer = (more: Answers) => {
    for (const [name, handler] of Object.entries(more)) {
      handlers.set(operation(name as RequestName).channel, handler as (...args: unknown[]) => unknown)
    }
  }
  answer(answers)

  const link: PageLink = {
    platform: options.platform ?? 'linux',
    arch: options.arch ?? 'x64',
    arguments: options.startArguments ?? [],
    async request(channel, ...args) {
      const sent = copy(args)
      asked.push([channel, ...sent])
      try {
        const handler = handlers.get(channel)
        if (!handler) throw new Error(`Nobody answers "${channel}"`)
        return copy(await handler(...sent))
      } catch (error) {
        throw new Error(refusalPrefix(channel) + thrownText(error))
      }
    },
    message: (channel, ...args) => void asked.push([channel, ...copy(args)]),
    on(channel, handler) {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(handler))
      return () => all.delete(handler)
    },
    pathsOf: options.pathsOf ?? (async (files) => files.map(() => '')),
  }

  const bridge = createBridge(link, {
    drops: { addEventListener: () => {} },
    now: () => 0,
    wallClock: () => 0,
    inUserGesture: () => false,
    ...options,
  })
  return {
    bridge,
    asked,
    answer,
    emit(name, value) {
      for (const listener of [...(listeners.get(operation(name).channel) ?? [])]) listener(copy(value))
    },
  }
}

function copy<T>(value: T): T {
  return value === undefined ? value : JSON.parse(JSON.stringify(value))
}
