import type { Stop } from '#shared/scope'
import type { Track } from '#shared/show/records'
import type { ImportObstacle } from '../../media/import/import-host'

/** Without a text the start ends quietly: whoever caused the refusal has said so already. */
export interface Refusal {
  readonly message?: string
}

/** "request": the operator has just asked. "waiting": the start resumes after a wait. "sounding": the media plays. */
export type StartPhase = 'request' | 'waiting' | 'sounding'

/** One reason why cards may not start or commands may not act; each subject adds its own. */
export interface Guard {
  start?(track: Track, phase: StartPhase): Refusal | null
  /** True while the operator's commands (selection, seek, volume, stops) must not act. */
  commands?(): boolean
  /** Why no music may be brought in now. */
  imports?(): ImportObstacle | null
}

export class Guards {
  readonly #entries = new Set<Guard>()

  add(guard: Guard): Stop {
    this.#entries.add(guard)
    return () => this.#entries.delete(guard)
  }

  start(track: Track, phase: StartPhase): Refusal | null {
    for (const guard of this.#entries) {
      const refusal = guard.start?.(track, phase)
      if (refusal) return refusal
    }
    return null
  }

  commands(): boolean {
    return [...this.#entries].some((guard) => guard.commands?.())
  }

  imports(): ImportObstacle | null {
    for (const guard of this.#entries) {
      const obstacle = guard.imports?.()
      if (obstacle) return obstacle
    }
    return null
  }
}
