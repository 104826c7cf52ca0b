import type { Stop } from '#shared/scope'

/** Subscribes to events by name; the answer unsubscribes. */
export type Listen<Events> = <Name extends keyof Events>(
  name: Name,
  handler: (event: Events[Name]) => void,
) => Stop

/** Something that happens next unless a handler prevents it, which it must do before it returns. */
export interface Preventable {
  readonly prevented: boolean
  prevent(): void
}

export function preventable<Facts extends object>(facts: Facts): Facts & Preventable
export function preventable(): Preventable
export function preventable(facts: object = {}): Preventable {
  let prevented = false
  return {
    ...facts,
    get prevented() {
      return prevented
    },
    prevent() {
      prevented = true
    },
  }
}

/** An event that carries nothing is sent without a value. */
type EventArguments<Event> = Event extends undefined ? [event?: Event] : [event: Event]

/** Hands events to their handlers; a handler that fails is reported and disturbs no other. */
export class Emitter<Events> {
  #handlers = new Map<keyof Events, Set<(event: never) => void>>()
  #report: (message: string, error: unknown) => void

  constructor(report: (message: string, error: unknown) => void) {
    this.#report = report
  }

  readonly on: Listen<Events> = (name, handler) => {
    const handlers = this.#handlers.get(name) ?? new Set()
    this.#handlers.set(name, handlers)
    // Wrapped, so that one function may be subscribed twice and each subscription ends by itself.
    const own = (event: never) => handler(event)
    handlers.add(own)
    return () => handlers.delete(own)
  }

  /** True when someone listens to the event. */
  heard(name: keyof Events): boolean {
    return (this.#handlers.get(name)?.size ?? 0) > 0
  }

  emit<Name extends keyof Events>(name: Name, ...[event]: EventArguments<Events[Name]>): void {
    for (const handler of [...(this.#handlers.get(name) ?? [])]) {
      try {
        handler(event as never)
      } catch (error) {
        this.#report(`Handler of "${String(name)}" failed`, error)
      }
    }
  }
}
