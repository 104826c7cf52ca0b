import type { DesktopBridge } from '#shared/bridge/table'
import { makeId } from '#shared/show/cards'

export type AudioJobs = DesktopBridge['ombrixProAudio']

/** A long piece of work on the sound of cards, which can be cancelled between any two waits. */
export interface Operation {
  /** What it is doing, in words for the operator. */
  tell(progress: string): void
  /** Once the operation is cancelled, nothing that stands behind a wait is done. */
  wait<Answer>(work: Promise<Answer>): Promise<Answer>
  /** A job of the desktop half, which ends with the operation. */
  job<Answer>(kind: 'pitch' | 'loudness', ask: (jobId: string) => Promise<Answer>): Promise<Answer>
}

export function createOperation(audio: AudioJobs, signal: AbortSignal, tell: Operation['tell']): Operation {
  const canceled = new Promise<never>((_, reject) =>
    signal.addEventListener('abort', () => reject(signal.reason), { once: true }),
  )
  // An operation that waits for nothing leaves it unheard.
  canceled.catch(() => {})

  async function wait<Answer>(work: Promise<Answer>): Promise<Answer> {
    const answer = await Promise.race([work, canceled])
    signal.throwIfAborted()
    return answer
  }

  return {
    tell,
    wait,
    async job(kind, ask) {
      const jobId = makeId(kind)
      const cancel = () => void audio.cancel(jobId).catch(() => {})
      signal.addEventListener('abort', cancel, { once: true })
      try {
        return await wait(ask(jobId))
      } finally {
        signal.removeEventListener('abort', cancel)
      }
    },
  }
}
