import type { RestartClass } from '#shared/bridge/kinds'

/** Holds work back while a move of the project data waits for its restart. */
export interface RestartGate {
  readonly active: boolean
  /** Runs a request, or refuses it by throwing; what is running is known to the restart. */
  run<T>(work: { name: string; restart?: RestartClass }, invoke: () => T): T
}
