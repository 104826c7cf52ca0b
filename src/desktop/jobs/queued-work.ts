import type { SerialQueue } from '../storage/serial-queue'
import { abortError } from './cancellation'

/** A step of the queue that is dropped when the signal fires before its turn comes. */
export function queuedImportWork<T>(
  queue: SerialQueue,
  work: () => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const leave = () => reject(abortError(signal))
    if (signal?.aborted) return leave()
    signal?.addEventListener('abort', leave, { once: true })
    void queue.run(async () => {
      signal?.removeEventListener('abort', leave)
      if (signal?.aborted) return
      await work().then(resolve, reject)
    })
  })
}
