import { EXPIRED } from '#shared/remote/expired'
import type { ActionReply, RemoteAction, StateReply } from '#shared/remote/records'
import { clamp } from '#shared/values'
import { SyncClock } from '../common/monitor-math'
import { request } from '../common/request'

/** So long a phone believes in a computer that says nothing. */
const POLL_LIMIT_MS = 2500
/** A card may need its time until it sounds. */
const COMMAND_LIMIT_MS = 7000
const OLDEST_STATE_MS = 300_000

export interface StateQuestion {
  /** Somebody steers or reads along: the computer tells its state more often. */
  readonly isQuick: boolean
  /** Without the lists of the library. */
  readonly transportOnly: boolean
  /** What the phone holds already. */
  readonly textRevision: string | undefined
  readonly lyricsRevision: string | undefined
  readonly libraryRevision: string | undefined
}

/** The computer behind the link, and its clock. */
export class Computer {
  #clock = new SyncClock()
  /** When it read the state of the newest reply, by its own clock. */
  #sampledAt = 0

  constructor(readonly token: string) {}

  async readState(question: StateQuestion, signal: AbortSignal): Promise<StateReply> {
    const query = new URLSearchParams({
      ...(question.isQuick && { mode: 'volume' }),
      ...(question.transportOnly && { transport: '1' }),
      ...(question.libraryRevision && { libraryRevision: question.libraryRevision }),
      ...(question.textRevision && { textRevision: question.textRevision }),
      ...(question.lyricsRevision && { lyricsRevision: question.lyricsRevision }),
    })
    const start = performance.now()
    const options = { limitMs: POLL_LIMIT_MS, signal }
    const reply = await request<StateReply>(`./api/state?${query}`, this.token, options)
    this.#clock.observe(reply.receivedAt, start, performance.now())
    this.#sampledAt = reply.receivedAt - clamp(reply.stateAgeMs || 0, 0, OLDEST_STATE_MS)
    return reply
  }

  /** Carries a command out, or fails with the computer's words. */
  async act(action: RemoteAction): Promise<ActionReply> {
    const body = this.#clock.stamp(action)
    try {
      return await request('./api/action', this.token, { body, limitMs: COMMAND_LIMIT_MS })
    } catch (error) {
      // Its clock may have been set meanwhile: then it would refuse the next command as well.
      if ((error as Error).message === EXPIRED) this.#clock.reset()
      throw error
    }
  }

  /** How old the state of the newest reply is by now, in milliseconds. */
  get stateAge(): number {
    return Math.max(0, this.#clock.now(performance.now()) - this.#sampledAt)
  }

  /** The page slept: what it knew of the clock holds no longer. */
  woke(): void {
    this.#clock.reset()
  }
}
