import { validateAction } from '#shared/remote/actions'
import { EXPIRED } from '#shared/remote/expired'
import type { ActionReply, RemoteAction } from '#shared/remote/records'
import { cutText } from '#shared/text/cut'
import { failureText } from '#shared/text/failure-text'
import { isRecord } from '#shared/values'
import type { Published } from './published'

export const NOT_READY = '电脑播放器未就绪，控制未执行'
export const MAX_REASON = 256

/**
 * So long after the tap a command holds. A stop, too: by the time that a broken network delivers it, somebody else may
 * have stopped the music and begun the next.
 */
const PATIENCE_MS = 2500
const REMEMBERED_MS = 60_000
const ROOM = { control: 1024, monitor: 128 } as const

/** How long a command holds. It is asked for again after every wait. */
export interface CommandContext {
  /** Milliseconds since the epoch, on this computer's clock. */
  readonly expiresAt: number
  isCurrent(): boolean
}

/** What the page is told beside the command itself. */
export interface TimedContext extends CommandContext {
  /** Milliseconds since the epoch, on this computer's clock. */
  readonly tappedAt: number
}

/** With which of the two tokens a phone came: that of the display moves nothing on the stage. */
export type Power = keyof typeof ROOM

interface Operation {
  readonly at: number
  readonly outcome: Promise<ActionReply>
  running: boolean
}

interface CommandsOptions {
  published: Published
  now(): number
  /** Hands a command over to the player's page; settles once it has acted, or has refused. */
  onAction(action: RemoteAction, context: TimedContext): Promise<void>
}

/**
 * Carries out each command of a phone at most once, by whatever road and however often it comes, and never after its
 * time or under another show.
 */
export class Commands {
  readonly #options: CommandsOptions
  readonly #known = { control: new Map<string, Operation>(), monitor: new Map<string, Operation>() }

  constructor(options: CommandsOptions) {
    this.#options = options
  }

  /** Forgets all; what still runs finds out by itself that its time is over. */
  clear(): void {
    this.#known.control.clear()
    this.#known.monitor.clear()
  }

  /** Throws what is refused before anything began. `road` is what the command came by, and how long that holds. */
  async execute(
    command: unknown,
    power: Power,
    road: { readonly expiresAt?: number; isCurrent(): boolean },
  ): Promise<ActionReply> {
    const { published, now } = this.#options
    if (!published.isFresh) throw new Error(NOT_READY)
    const action = validateAction(command, published.state)
    const inSameShow = published.identifiers.scopeGuard(action)
    const tappedAt = Math.min(tapOf(command) ?? now(), now())
    // A long text takes its time on the way, and is checked against what stands there.
    const holdsFrom = action.type === 'editTextCue' ? now() : tappedAt
    const expiresAt = Math.min(road.expiresAt ?? Number.POSITIVE_INFINITY, holdsFrom + PATIENCE_MS)
    const isCurrent = () => road.isCurrent() && inSameShow() && now() < expiresAt
    const context = { tappedAt, expiresAt, isCurrent }

    const known = this.#known[power]
    for (const [id, { running, at }] of known) {
      if (!running && Math.abs(now() - at) > REMEMBERED_MS) known.delete(id)
    }
    const first = known.get(action.id)
    if (first) return first.outcome
    if (known.size >= ROOM[power]) throw new Error('控制指令过多，请稍后重试')

    const operation: Operation = { at: now(), running: true, outcome: this.#run(action, context) }
    known.set(action.id, operation)
    const outcome = await operation.outcome
    operation.running = false
    // What failed may be tried again under the same identifier.
    if (!outcome.ok && known.get(action.id) === operation) known.delete(action.id)
    return outcome
  }

  async #run(action: RemoteAction, context: TimedContext): Promise<ActionReply> {
    // Whatever is happening at this moment, such as a new token, comes first.
    await null
    const { published, onAction } = this.#options
    try {
      if (!context.isCurrent()) throw new Error(EXPIRED)
      const present = validateAction(action, published.state)
      await onAction(published.identifiers.action(present), context)
      return { ok: true, id: action.id }
    } catch (error) {
      return {
        ok: false,
        error: cutText(failureText(error), MAX_REASON) || '电脑未确认指令，请检查播放器状态',
      }
    }
  }
}

/** The moment of the tap, where the phone tells it. It goes by this computer's clock. */
const tapOf = (command: unknown): number | undefined =>
  isRecord(command) && typeof command.issuedAt === 'number' && Number.isFinite(command.issuedAt)
    ? command.issuedAt
    : undefined
