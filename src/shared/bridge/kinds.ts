/** Any function, as the type of an operation: its parameters are what the page passes, its result is the answer. */
// biome-ignore lint/suspicious/noExplicitAny: only `any` accepts every parameter list
export type Signature = (...args: any[]) => unknown

/**
 * What happens to a request while the main window is closing: refused always, or refused unless
 * the close belongs to a move of the project data, which has refusals of its own.
 */
export type WhileClosing = 'refused' | 'refused-unless-moving'

/**
 * What a request is to a move of the project data that waits for its restart. All three are held
 * back while one waits; those already running are waited for, and `background` does not count as busy.
 */
export type RestartClass = 'background' | 'work' | 'start'

export interface RequestRules<F extends Signature> {
  /** Shapes what the page passed before it is sent; absent: everything goes as it is. */
  readonly send?: (...args: Parameters<F>) => unknown[]
  readonly whileClosing?: WhileClosing
  readonly restart?: RestartClass
}

export interface Request<F extends Signature> extends RequestRules<F> {
  readonly kind: 'request'
  readonly channel: string
  readonly signature?: F
}

export interface AssetRules<F extends Signature> extends RequestRules<F> {
  /** While a move of the project data waits, the answer is a code by which the page tries again later. */
  readonly whileMoving?: 'deferred'
}

/** A request whose successful answer `{ ok: true, asset }` reaches the page as the asset alone. */
export interface AssetRequest<F extends Signature> extends AssetRules<F> {
  readonly kind: 'asset'
  readonly channel: string
  readonly signature?: F
}

export interface EventRules<F extends Signature> {
  /** The message of the type error for a handler that is not a function; absent: any handler is taken. */
  readonly needsFunction?: string
  /** What the handler gets of the value that was sent, or null when the event is dropped. */
  readonly receive?: (value: unknown) => Parameters<F> | null
  /** Asks the desktop half whether the event still counts before the handler sees it. */
  readonly claim?: {
    readonly channel: string
    /** What the claim passes and what the handler gets, or null when the event is malformed. */
    readonly read: (sent: unknown) => { args: unknown[]; value: unknown } | null
  }
}

/** `Sent` is the value that the desktop half sends, where it is not what the handler gets. */
export interface Event<F extends Signature, Sent = Parameters<F>[0]> extends EventRules<F> {
  readonly kind: 'event'
  readonly channel: string
  readonly signature?: F
  readonly sent?: Sent
}

/** One way, without an answer. */
export interface Message<F extends Signature> {
  readonly kind: 'message'
  readonly channel: string
  readonly send?: (...args: Parameters<F>) => unknown[]
  readonly signature?: F
}

/** Fixed when the bridge starts. */
export interface Value<V> {
  readonly kind: 'value'
  readonly value?: V
}

/** Answered by the page's end of the bridge itself, which may send requests of its own. */
export interface Local<F extends Signature> {
  readonly kind: 'local'
  readonly signature?: F
}

// biome-ignore lint/suspicious/noExplicitAny: stands for a member of whatever signature
type AnySignature = any
export type Member =
  | Request<AnySignature>
  | AssetRequest<AnySignature>
  | Event<AnySignature, unknown>
  | Message<AnySignature>
  | Value<unknown>
  | Local<AnySignature>

export interface Machine {
  readonly platform: string
  readonly arch: string
}

/** A member that exists on some systems only. */
export type On<M extends Member> = M & { readonly on: (machine: Machine) => boolean }

export const isWindows = (machine: Machine): boolean => machine.platform === 'win32'

export function request<F extends Signature>(channel: string, rules?: RequestRules<F>): Request<F> {
  return { kind: 'request', channel, ...rules }
}

export function assetRequest<F extends Signature>(channel: string, rules?: AssetRules<F>): AssetRequest<F> {
  return { kind: 'asset', channel, ...rules }
}

export function event<F extends Signature, Sent = Parameters<F>[0]>(
  channel: string,
  rules?: EventRules<F>,
): Event<F, Sent> {
  return { kind: 'event', channel, ...rules }
}

export function message<F extends Signature>(
  channel: string,
  send?: (...args: Parameters<F>) => unknown[],
): Message<F> {
  return { kind: 'message', channel, ...(send && { send }) }
}

export function value<V>(): Value<V> {
  return { kind: 'value' }
}

export function local<F extends Signature>(): Local<F> {
  return { kind: 'local' }
}

export function onWindows<M extends Member>(member: M): On<M> {
  return { ...member, on: isWindows }
}
