import { type AssetRequest, type Event, isWindows, type Member, type Request } from '#shared/bridge/kinds'
import { readStartArguments } from '#shared/bridge/start-arguments'
import { BRIDGE, type DesktopBridge, OBJECT_ON, relays } from '#shared/bridge/table'
import type { PageLink } from '#shared/host/page-link'
import { isRecord } from '#shared/values'
import { answerCloseFlush } from './closing'
import { type DropSource, watchDrops } from './drops'
import { guardRecording } from './recording-guard'
import { receiveRemoteActions } from './remote-actions'

export interface BridgeSurroundings {
  /** Where files are dropped: the page's window. */
  drops: DropSource
  /** Milliseconds of the page's steady clock. */
  now(): number
  /** Milliseconds since the epoch. */
  wallClock(): number
  /** True while the operator's press or key is being handled. */
  inUserGesture(): boolean
}

type Members = Record<string, unknown>

/** Builds the frozen objects of the bridge out of its table. */
export function createBridge(link: PageLink, surroundings: BridgeSurroundings): DesktopBridge {
  const machine = { platform: link.platform, arch: link.arch }
  const own = ownMembers(link, surroundings)
  const bridge: Record<string, Members> = {}
  for (const [name, table] of Object.entries(BRIDGE)) {
    if (OBJECT_ON[name as keyof typeof OBJECT_ON]?.(machine) === false) continue
    const object: Members = {}
    for (const [member, spec] of Object.entries<Member>(table)) {
      if ('on' in spec && !(spec.on as (on: typeof machine) => boolean)(machine)) continue
      object[member] = own[name]?.[member] ?? clientOf(link, spec)
    }
    bridge[name] = Object.freeze(object)
  }
  return bridge as unknown as DesktopBridge
}

function clientOf(link: PageLink, spec: Member): unknown {
  switch (spec.kind) {
    case 'request':
      return (...args: unknown[]) => ask(link, spec, args)
    case 'asset':
      return async (...args: unknown[]) => {
        const answer = await ask(link, spec, args)
        return isRecord(answer) && answer.ok === true ? answer.asset : answer
      }
    case 'event':
      return (handler: (value: unknown) => unknown) => subscribe(link, spec, handler)
    case 'message':
      return (...args: unknown[]) => link.message(spec.channel, ...(spec.send?.(...args) ?? args))
    case 'value':
    case 'local':
      return undefined
  }
}

async function ask(
  link: PageLink,
  { channel, send }: Request<(...args: unknown[]) => unknown> | AssetRequest<(...args: unknown[]) => unknown>,
  args: unknown[],
): Promise<unknown> {
  return link.request(channel, ...(send ? send(...args) : args))
}

function subscribe(
  link: PageLink,
  { channel, needsFunction, receive, claim }: Event<(...values: unknown[]) => unknown, unknown>,
  handler: (...values: unknown[]) => unknown,
): () => void {
  if (needsFunction !== undefined && typeof handler !== 'function') throw new TypeError(needsFunction)
  if (!claim) {
    return link.on(channel, (value) => {
      const values = receive ? receive(value) : [value]
      if (values) handler(...values)
    })
  }
  // The event may have waited while its session ended, and the page may have left meanwhile.
  let active = true
  const stop = link.on(channel, async (sent) => {
    const question = claim.read(sent)
    if (!active || !question) return
    try {
      const current = await link.request(claim.channel, ...question.args)
      if (current === true && active) await handler(question.value)
    } catch {
      // The next event brings the whole state again.
    }
  })
  return () => {
    active = false
    stop()
  }
}

/** The members that are more than one request or event. */
function ownMembers(link: PageLink, surroundings: BridgeSurroundings): Record<string, Members> {
  const recording = isWindows(link) ? guardRecording(link) : undefined
  const start = clientOf(link, BRIDGE.ombrixRecording.start) as (uid: string) => Promise<unknown>
  return {
    ombrixDesktop: {
      isDesktop: true,
      platform: link.platform,
      arch: link.arch,
      ...readStartArguments(link.arguments),
      onBeforeClose: answerCloseFlush(link),
      takeDroppedFiles: watchDrops(link, surroundings.drops, surroundings.now),
    },
    ombrixRecording: recording
      ? {
          beforePlayback: recording.beforePlayback,
          start: (uid: string) => recording.duringStart(() => start(uid)),
        }
      : {},
    ombrixLanFirewall: {
      openSettings: async (...args: unknown[]) =>
        args.length === 0 && surroundings.inUserGesture()
          ? link.request(relays.openFirewallSettings.channel)
          : false,
    },
    ombrixProRemote: { onAction: receiveRemoteActions(link, surroundings.wallClock) },
  }
}
