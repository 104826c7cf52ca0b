const PACE_MS = 80
/** So long the phone's own value stands against replies that don't know it yet. */
const HOLD_MS = 1800
/** Two volumes that nobody can tell apart. */
const SAME = 0.005

export interface VolumeLaneOptions {
  /** Steady, in milliseconds. */
  now(): number
  isConnected(): boolean
  send(value: number): Promise<unknown>
  /** The computer didn't take a value; it is never sent again. */
  failed(error: unknown): void
  /** Status or value have changed. */
  changed(): void
  /** Everything has been sent. */
  idle(): void
}

const isSame = (one: number, other: number) => Math.abs(one - other) < SAME

/**
 * The road of the volume to the computer, beside that of the commands: one value on its way, only the newest
 * waiting behind it.
 */
export class VolumeLane {
  /** What the fader shows. */
  value = 1
  /** What this phone wants, until a failure says that it can't have it. */
  #desired: number | null = null
  #waiting: number | null = null
  #isSending = false
  /** The last value sent; null once the computer has another one. */
  #sent: number | null = null
  #sentAt = Number.NEGATIVE_INFINITY
  #heldUntil = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly options: VolumeLaneOptions) {}

  get status(): 'sending' | 'sent' | 'untouched' {
    if (this.#isSending || this.#waiting !== null) return 'sending'
    return this.#desired === null ? 'untouched' : 'sent'
  }

  /** The hand has chosen a value. */
  choose(value: number): void {
    this.value = value
    this.#desired = value
    this.#waiting = value
    this.#heldUntil = this.options.now() + HOLD_MS
    this.pump()
    this.options.changed()
  }

  /** The computer tells its volume; an older one doesn't move the fader back under the hand. */
  adopt(volume: number): void {
    if (this.#isSending || this.#waiting !== null) return
    const isAgreed = this.#desired === null || isSame(volume, this.#desired)
    if (!isAgreed && this.options.now() < this.#heldUntil) return
    if (this.#sent !== null && !isSame(volume, this.#sent)) this.#sent = null
    this.#heldUntil = 0
    this.value = volume
  }

  /** Sends the waiting value as soon as it may go. */
  pump(): void {
    clearTimeout(this.#timer)
    const { now, isConnected } = this.options
    if (this.#isSending || this.#waiting === null || !isConnected()) return
    const value = this.#waiting
    if (value === this.#sent) {
      this.#waiting = null
      this.options.changed()
      return
    }
    const rest = this.#sentAt + PACE_MS - now()
    if (rest > 0) {
      this.#timer = setTimeout(() => this.pump(), rest)
      return
    }
    this.#waiting = null
    this.#sent = value
    this.#sentAt = now()
    void this.#send(value)
  }

  /** The page goes out of sight: a value that arrived later would surprise the hall. */
  drop(): void {
    clearTimeout(this.#timer)
    this.#waiting = null
  }

  async #send(value: number): Promise<void> {
    const { now, send, failed, changed, idle } = this.options
    this.#isSending = true
    try {
      await send(value)
      this.#heldUntil = now() + HOLD_MS
    } catch (error) {
      this.#waiting = null
      this.#desired = null
      this.#sent = null
      this.#heldUntil = 0
      failed(error)
    }
    this.#isSending = false
    changed()
    this.pump()
    if (!this.#isSending && this.#waiting === null) idle()
  }
}
