import { audioBridge } from '#shared/audio/bridge'
import { controlBridge } from '#shared/control/bridge'
import { diagnosticsBridge } from '#shared/diagnostics/bridge'
import { editingBridge } from '#shared/editing/bridge'
import { effectsBridge } from '#shared/effects/bridge'
import { lanBridge } from '#shared/lan/bridge'
import { lyricsBridge } from '#shared/lyrics/bridge'
import { mediaBridge } from '#shared/media/bridge'
import type { AssetAnswer } from '#shared/media/records'
import { onlineBridge } from '#shared/online/bridge'
import { packagesBridge } from '#shared/packages/bridge'
import { preferencesBridge } from '#shared/preferences/bridge'
import { recordingBridge } from '#shared/recording/bridge'
import { remoteBridge } from '#shared/remote/bridge'
import { scheduleBridge } from '#shared/schedule/bridge'
import { type Stored, settingsBridge } from '#shared/settings/bridge'
import { showBridge } from '#shared/show/bridge'
import { songsBridge } from '#shared/songs/bridge'
import { stageBridge } from '#shared/stage/bridge'
import { syncBridge } from '#shared/sync/bridge'
import { systemBridge } from '#shared/system/bridge'
import { timecodeBridge } from '#shared/timecode/bridge'
import { windowsBridge } from '#shared/windows/bridge'
import { joinParts } from './join'
import type { AssetRequest, Event, Local, Machine, Member, Message, Request, Signature, Value } from './kinds'
import { isWindows } from './kinds'

const all = joinParts(
  audioBridge,
  controlBridge,
  diagnosticsBridge,
  editingBridge,
  effectsBridge,
  lanBridge,
  lyricsBridge,
  mediaBridge,
  onlineBridge,
  packagesBridge,
  preferencesBridge,
  recordingBridge,
  remoteBridge,
  scheduleBridge,
  showBridge,
  songsBridge,
  stageBridge,
  syncBridge,
  systemBridge,
  timecodeBridge,
  windowsBridge,
)

/** What the page stores, by key. */
export type StoredSettings = {
  [Key in keyof typeof all.settings]: (typeof all.settings)[Key] extends Stored<infer T> ? T : never
}

const { settings: _, relays: between, ...objects } = all

/** What the two ends of the bridge say to each other; the page has no member for any of it. */
export const relays = between

/** Everything that the page can ask of the desktop half or hear from it, by object and member. */
export const BRIDGE = { ...objects, ombrixProSettings: settingsBridge<StoredSettings>() }

/** Objects that exist on some systems only. */
export const OBJECT_ON: { readonly [K in keyof BridgeTable]?: (machine: Machine) => boolean } = {
  ombrixLanFirewall: isWindows,
  ombrixProMtc: ({ platform, arch }) => platform !== 'win32' || arch === 'x64',
}

export type BridgeTable = typeof BRIDGE
type Operations = BridgeTable & { relays: typeof relays }

/** The members of all objects and, beside them, what the two ends say to each other. */
export const OPERATIONS: Operations = { ...BRIDGE, relays }

type Answer<F extends Signature> = Promise<Awaited<ReturnType<F>>>

/** A signature that answers a promise itself reaches the page as it stands, with its type parameters. */
type Asked<F extends Signature> =
  ReturnType<F> extends Promise<unknown> ? F : (...args: Parameters<F>) => Answer<F>

/** What the page sees of one member. */
type Client<M> =
  M extends AssetRequest<infer F>
    ? (...args: Parameters<F>) => Promise<Awaited<ReturnType<F>> | Extract<AssetAnswer<never>, { ok: false }>>
    : M extends Request<infer F>
      ? Asked<F>
      : M extends Event<infer F, infer _Sent>
        ? (handler: F) => () => void
        : M extends Message<infer F>
          ? (...args: Parameters<F>) => void
          : M extends Local<infer F>
            ? F
            : M extends Value<infer V>
              ? V
              : never

type SomeSystems<O> = { [K in keyof O]: O[K] extends { on: unknown } ? K : never }[keyof O]

type ClientObject<O> = { readonly [K in Exclude<keyof O, SomeSystems<O>>]: Client<O[K]> } & {
  readonly [K in SomeSystems<O>]?: Client<O[K]>
}

type SomeSystemsObject = 'ombrixLanFirewall' | 'ombrixProMtc'

/** The objects on the page's global scope. In an ordinary browser there are none of them. */
export type DesktopBridge = {
  readonly [K in Exclude<keyof BridgeTable, SomeSystemsObject>]: ClientObject<BridgeTable[K]>
} & {
  readonly [K in SomeSystemsObject]?: ClientObject<BridgeTable[K]>
}

/** "ombrixDesktop.saveState": the one name of an operation in code, tables and refusals. */
type Names<Kind extends Member['kind']> = {
  [O in keyof Operations & string]: {
    [M in keyof Operations[O] & string]: Operations[O][M] extends { kind: Kind } ? `${O}.${M}` : never
  }[keyof Operations[O] & string]
}[keyof Operations & string]

type Named<Name extends string> = Name extends `${infer O}.${infer M}`
  ? O extends keyof Operations
    ? M extends keyof Operations[O]
      ? Operations[O][M]
      : never
    : never
  : never

export type RequestName = Names<'request' | 'asset'>
export type EventName = Names<'event'>
export type MessageName = Names<'message'>

type HandlerAnswer<M> =
  M extends AssetRequest<infer F>
    ? AssetAnswer<Awaited<ReturnType<F>>>
    : M extends Request<infer F>
      ? Awaited<ReturnType<F>>
      : never
type HandlerArgs<M> = M extends { signature?: infer F }
  ? F extends Signature
    ? Parameters<F>
    : never
  : never

export type RequestArgs<Name extends RequestName> = HandlerArgs<Named<Name>>
export type RequestAnswer<Name extends RequestName> = HandlerAnswer<Named<Name>>

/** How the desktop half serves a request; `Sender` says which page asked. */
export type RequestHandler<Name extends RequestName, Sender> = (
  sender: Sender,
  ...args: RequestArgs<Name>
) => RequestAnswer<Name> | Promise<RequestAnswer<Name>>

export type MessageHandler<Name extends MessageName, Sender> = (
  sender: Sender,
  ...args: HandlerArgs<Named<Name>>
) => void

/** What the desktop half sends with an event; nothing where the handler takes nothing. */
export type EventValue<Name extends EventName> =
  Named<Name> extends Event<infer _F, infer Sent> ? Sent : never

/** A member that crosses the bridge. */
export type Operation = Extract<Member, { channel: string }>

/** The table's entry of an operation, found by its one name. */
export function operation(name: RequestName | EventName | MessageName): Operation {
  const [object, member] = name.split('.') as [string, string]
  const table: Record<string, Record<string, Member>> = OPERATIONS
  return table[object]?.[member] as Operation
}
