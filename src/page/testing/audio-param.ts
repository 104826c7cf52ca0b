type Event =
  | { at: number; kind: 'set'; value: number }
  | { at: number; kind: 'ramp'; value: number }
  | { at: number; kind: 'target'; value: number; timeConstant: number }

/** An audio parameter that follows its automation, as the audio clock of the test moves. */
export class TestParam {
  #events: Event[] = []
  #base: number
  readonly #now: () => number

  constructor(value: number, now: () => number) {
    this.#base = value
    this.#now = now
  }

  get value(): number {
    return this.valueAt(this.#now())
  }

  set value(value: number) {
    this.setValueAtTime(value, this.#now())
  }

  /** Changes that are still to come. */
  get scheduled(): number {
    return this.#events.filter((event) => event.at > this.#now()).length
  }

  valueAt(time: number): number {
    let value = this.#base
    let since = 0
    for (const [index, event] of this.#events.entries()) {
      if (event.at > time) {
        if (event.kind === 'ramp') {
          const share = event.at > since ? (time - since) / (event.at - since) : 1
          return value + (event.value - value) * share
        }
        break
      }
      if (event.kind === 'target') {
        const until = Math.min(time, this.#events[index + 1]?.at ?? time)
        value = event.value + (value - event.value) * Math.exp(-(until - event.at) / event.timeConstant)
        since = until
      } else {
        value = event.value
        since = event.at
      }
    }
    return value
  }

  setValueAtTime(value: number, at: number): this {
    return this.#add({ at, kind: 'set', value })
  }

  linearRampToValueAtTime(value: number, at: number): this {
    // Without a start of its own, a ramp begins at the moment it is asked for.
    if (this.#events.length === 0) this.#add({ at: this.#now(), kind: 'set', value: this.#base })
    return this.#add({ at, kind: 'ramp', value })
  }

  setTargetAtTime(value: number, at: number, timeConstant: number): this {
    return this.#add({ at, kind: 'target', value, timeConstant })
  }

  cancelScheduledValues(from: number): this {
    this.#events = this.#events.filter((event) => event.at < from)
    return this
  }

  cancelAndHoldAtTime(at: number): this {
    const held = this.valueAt(at)
    const last = this.#events.findLast((event) => event.at <= at)
    const rises = this.#events.find((event) => event.at > at)?.kind === 'ramp'
    this.#events = this.#events.filter((event) => event.at <= at)
    if (rises) return this.#add({ at, kind: 'ramp', value: held })
    return last?.kind === 'target' ? this.#add({ at, kind: 'set', value: held }) : this
  }

  #add(event: Event): this {
    if (!Number.isFinite(event.at) || !Number.isFinite(event.value))
      throw new TypeError('not a finite number')
    if (event.at < 0) throw new RangeError('a time before the beginning')
    const after = this.#events.findIndex((other) => other.at > event.at)
    this.#events.splice(after < 0 ? this.#events.length : after, 0, event)
    return this
  }
}
