import type { Observable } from '#shared/observable'
import type { Stop } from '#shared/scope'
import type { Track } from '#shared/show/records'
import type { ImportObstacle } from '../../media/import/import-host'
import { Entries } from './entries'
import type { Caller } from './moments'

/** The message is a source text. Without one, whoever caused the refusal has said so already. */
export interface Refusal {
  readonly message?: string
}

/** "request": the operator has just asked. "waiting": the start resumes after a wait. "sounding": the media plays. */
export type StartPhase = 'request' | 'waiting' | 'sounding'

export type RemoteSource = 'phone' | 'midi'

/** What somebody forbids for a while. Each subject answers the questions that concern it. */
export interface Guard {
  /** `by` is missing where a deck is only opened ahead. */
  start?(track: Track, phase: StartPhase, by: Caller | undefined): Refusal | null
  /** Whether the card loops now, whatever it says itself; undefined leaves it to the card. */
  loops?(track: Track): boolean | undefined
  /** The operator's commands (selection, seek, volume, stops) must not act. */
  commands?(): boolean
  /** Shows and cards must not be edited. */
  edits?(): boolean
  /** How cards sound must not be changed, though they may be edited otherwise. */
  sound?(): boolean
  /** The output effects are another computer's to change. */
  effects?(): boolean
  /** Why a phone or a MIDI controller may not do this now. */
  remote?(action: string, from: RemoteSource): Refusal | null
  /** Why this computer can neither lead others nor follow one now. */
  lead?(): Refusal | null
  /** Why no music may be brought in. */
  imports?(): ImportObstacle | null
  /** Work is going on that writes cards or media: upkeep waits, and the library is saved less often. */
  busy?(): boolean
  /** Planned starts that come due now are skipped. */
  plans?(): boolean
  /** No upkeep exchanges the files of cards: other computers have been given them. */
  files?(): boolean
  /** Why the window can't close now, in words for the operator. */
  close?(): string | null
}

/** What an answer hangs on beside the Player's store, which is followed anyway and so isn't taken here. */
export type GuardSource = Observable<unknown> & { watch?: never }

/** The questions to all subjects at once. */
export class Guards {
  readonly #guards = new Entries<Guard>()
  readonly #changed: () => void

  constructor(changed: () => void) {
    this.#changed = changed
  }

  /** `changes`: the observables on which the answers hang, so that views ask again. */
  add(guard: Guard, changes: readonly GuardSource[] = []): Stop {
    const stops = [this.#guards.add(guard), ...changes.map((source) => source.subscribe(this.#changed))]
    this.#changed()
    return () => {
      for (const stop of stops) stop()
      this.#changed()
    }
  }

  start(track: Track, phase: StartPhase, by?: Caller): Refusal | null {
    return this.#first((guard) => guard.start?.(track, phase, by))
  }

  loops(track: Track): boolean | undefined {
    for (const guard of this.#guards) {
      const answer = guard.loops?.(track)
      if (answer !== undefined) return answer
    }
    return undefined
  }

  commands(): boolean {
    return this.#any((guard) => guard.commands?.())
  }

  edits(): boolean {
    return this.#any((guard) => guard.edits?.())
  }

  sound(): boolean {
    return this.edits() || this.#any((guard) => guard.sound?.())
  }

  effects(): boolean {
    return this.#any((guard) => guard.effects?.())
  }

  remote(action: string, from: RemoteSource): Refusal | null {
    return this.#first((guard) => guard.remote?.(action, from))
  }

  lead(): Refusal | null {
    return this.#first((guard) => guard.lead?.())
  }

  imports(): ImportObstacle | null {
    return this.#first((guard) => guard.imports?.())
  }

  busy(): boolean {
    return this.#any((guard) => guard.busy?.())
  }

  plans(): boolean {
    return this.#any((guard) => guard.plans?.())
  }

  files(): boolean {
    return this.#any((guard) => guard.files?.())
  }

  close(): string | null {
    return this.#first((guard) => guard.close?.())
  }

  #any(ask: (guard: Guard) => boolean | undefined): boolean {
    for (const guard of this.#guards) if (ask(guard)) return true
    return false
  }

  #first<Answer>(ask: (guard: Guard) => Answer | null | undefined): Answer | null {
    for (const guard of this.#guards) {
      const answer = ask(guard)
      if (answer) return answer
    }
    return null
  }
}
