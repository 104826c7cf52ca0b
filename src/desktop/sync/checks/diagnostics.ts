import type { SyncCheck, SyncDiagnostics } from '#shared/sync/records'
import type { SyncClock } from '../clock'

const MAX_CHECKS = 12
/** The service of this computer, in place of an address. */
export const OWN_SERVICE = '本机同步服务'

const NOTHING: SyncDiagnostics = {
  state: 'idle',
  checkedAt: null,
  target: '',
  listening: null,
  checks: [],
  message: '',
}

/** What was tried to reach the other computer, and how it went. */
export class Diagnostics {
  readonly #clock: Pick<SyncClock, 'wall'>
  readonly #changed: () => void
  #now = NOTHING
  #revision = 0

  constructor(clock: Pick<SyncClock, 'wall'>, changed: () => void) {
    this.#clock = clock
    this.#changed = changed
  }

  get now(): SyncDiagnostics {
    return this.#now
  }

  /** Rises with every step of a real connection: what a probe finds out afterwards is older than that. */
  get revision(): number {
    return this.#revision
  }

  reset(): void {
    this.#now = NOTHING
  }

  begin(target: string, message: string, listening: boolean | null = null): void {
    this.#now = { ...NOTHING, state: 'checking', target, listening, message }
  }

  end(state: SyncDiagnostics['state'], message: string, patch: Partial<SyncDiagnostics> = {}): void {
    const checks = patch.checks ?? this.#now.checks
    const checkedAt = this.#clock.wall()
    this.#now = { ...this.#now, ...patch, state, message, checkedAt, checks: checks.slice(-MAX_CHECKS) }
  }

  /** Adds a step of a real connection; the operator reads `message`, or else what the step says itself. */
  record(check: SyncCheck, message = check.message): void {
    this.#revision += 1
    const state = !check.ok ? 'failed' : check.stage === 'ready' ? 'ready' : 'checking'
    this.end(state, message, { target: check.endpoint, checks: [...this.#now.checks, check] })
    this.#changed()
  }
}
