import type { RecordingTakeStatus } from '#shared/recording/records'

interface Session {
  /** Resolves true once the take runs, false when it never did. */
  started: Promise<boolean>
  released: Promise<void>
  release: () => void
  stopping: boolean
}

export interface RecordingGuardOptions {
  /** The show is heard now. */
  isPlaying: () => boolean
  /** Tells the page whether its sound has to ask first. */
  notify: (active: boolean) => void
  /** Ends the recording, since the show wants to play. */
  finalize: () => Promise<unknown>
}

/** Keeps the show out of a recording of the whole output: the first sound that wants to start ends it. */
export class RecordingGuard {
  #session: Session | null = null

  constructor(private readonly options: RecordingGuardOptions) {}

  /** `begin` starts the take; it calls `release` once nothing is recorded any more. */
  async start(
    begin: (release: () => void) => Promise<RecordingTakeStatus | null>,
  ): Promise<RecordingTakeStatus | null> {
    if (this.#session) throw new Error('录音正在进行')
    if (this.options.isPlaying()) throw new Error('演出正在播放。暂停后即可录制所选输出通道。')
    let resolveReleased = () => {}
    const released = new Promise<void>((resolve) => {
      resolveReleased = resolve
    })
    const session: Session = {
      started: Promise.resolve(false),
      released,
      release: () => {
        if (this.#session !== session) return
        this.#session = null
        this.options.notify(false)
        resolveReleased()
      },
      stopping: false,
    }
    this.#session = session
    this.options.notify(true)
    const starting = begin(session.release)
    const runs = (status: RecordingTakeStatus | null) => status !== null && status.state !== 'failed'
    session.started = starting.then(runs, () => false)
    try {
      const status = await starting
      if (!runs(status)) session.release()
      return status
    } catch (error) {
      session.release()
      throw error
    }
  }

  /** Null when sound may start at once, else the promise of the moment when it may. */
  beforePlayback(): Promise<void> | null {
    const session = this.#session
    if (!session) return null
    if (!session.stopping) {
      session.stopping = true
      void session.started
        .then((runs) => (runs && this.#session === session ? this.options.finalize() : undefined))
        // The show comes first, whatever became of the recording.
        .catch(() => {})
        .then(session.release)
    }
    return session.released
  }
}
