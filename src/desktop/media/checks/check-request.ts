export type ObservePhase = (phase: string, facts?: Record<string, unknown>) => void

export interface AudioCheckOptions {
  signal?: AbortSignal
  requestKey?: string
  background?: boolean
  onPhase?: ObservePhase
}

/** One check, shared by all who asked for it; `background` is read live by whatever waits. */
export class AudioCheckRequest {
  phase = 'native_queue'
  background: boolean
  /** The decoder has to give the checksum of all samples. */
  hashPcm = false
  /** The decoder has to hold every frame against its own checksum. */
  checkFrames = false
  readonly mediaId: string
  readonly signal?: AbortSignal
  readonly requestKey?: string
  readonly #observers: ObservePhase[] = []

  constructor(mediaId: string, { signal, requestKey, background }: AudioCheckOptions) {
    this.mediaId = mediaId
    this.signal = signal
    this.requestKey = requestKey
    this.background = background === true
  }

  observe(observer: ObservePhase): void {
    this.#observers.push(observer)
    notify(observer, this.phase)
  }

  enter(phase: string, facts?: Record<string, unknown>): void {
    this.phase = phase
    for (const observer of this.#observers) notify(observer, phase, facts)
  }
}

function notify(observer: ObservePhase, phase: string, facts?: Record<string, unknown>): void {
  try {
    observer(phase, facts)
  } catch {
    // Whoever watches can't disturb the check.
  }
}
