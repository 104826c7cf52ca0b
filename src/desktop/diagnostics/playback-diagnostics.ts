import { isRecord } from '#shared/values'
import type { PageId } from '../host/host'
import type { RotatingLog } from '../storage/rotating-log'

const KEPT_EVENTS = 2000
const MAX_BATCH = 500
/** An event holds a few short facts; anything longer is no event. */
const MAX_EVENT_LENGTH = 4096

interface DiagnosticEvent {
  at: number
  event: string
  important: boolean
  page?: PageId
  fields: unknown
}

export interface PlaybackDiagnosticsOptions {
  /** Versions and system, for whoever reads a report. */
  runtime: Record<string, string>
  /** Outlives the program, so it gets the important events. */
  file: Pick<RotatingLog, 'append'>
  now?: () => number
}

/** The newest events of playback, to find out after a show why a sound was late or missing. */
export class PlaybackDiagnostics {
  readonly #options: PlaybackDiagnosticsOptions
  readonly #now: () => number
  #events: DiagnosticEvent[] = []

  constructor(options: PlaybackDiagnosticsOptions) {
    this.#options = options
    this.#now = options.now ?? Date.now
  }

  record(event: string, fields: object = {}, important = false): void {
    this.#keep({ at: this.#now(), event, important, fields })
  }

  /** A batch of the page; what has not the form of an event is left out. */
  receive(page: PageId, payload: unknown): { accepted: number } {
    const events = isRecord(payload) && Array.isArray(payload.events) ? payload.events.slice(-MAX_BATCH) : []
    const usable = events.filter(isEvent)
    for (const { at, event, important, fields } of usable) {
      this.#keep({ at, event, important: important === true, page, fields })
    }
    return { accepted: usable.length }
  }

  /** The text of a report, with the events that the page still remembers itself. */
  report(pageEvents: unknown): string {
    const report = {
      exportedAt: new Date(this.#now()).toISOString(),
      runtime: this.#options.runtime,
      events: this.#events,
      pageEvents: Array.isArray(pageEvents) ? pageEvents.slice(-MAX_BATCH).filter(isEvent) : [],
    }
    return `${JSON.stringify(report, null, 2)}\n`
  }

  #keep(event: DiagnosticEvent): void {
    this.#events.push(event)
    if (this.#events.length > KEPT_EVENTS) this.#events = this.#events.slice(-KEPT_EVENTS / 2)
    if (event.important) this.#options.file.append(`${JSON.stringify(event)}\n`)
  }
}

function isEvent(value: unknown): value is DiagnosticEvent {
  return (
    isRecord(value) &&
    typeof value.at === 'number' &&
    typeof value.event === 'string' &&
    JSON.stringify(value).length <= MAX_EVENT_LENGTH
  )
}
