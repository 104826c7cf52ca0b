import { errorCode } from '../storage/files'
import { MediaError } from './errors'

/** One error for every cancelled media job, whatever it did. */
export function abortError(signal?: AbortSignal): MediaError {
  return new MediaError('已取消音乐导入', 'import_canceled', signal?.reason)
}

export function isCanceled(error: unknown): boolean {
  return errorCode(error) === 'import_canceled'
}

export function throwIfAborted(signal?: AbortSignal): void {
  if (signal?.aborted) throw abortError(signal)
}

/**
 * Waits for an operation, but gives up when the signal fires. Only for reads and look-ups, where a
 * result that comes too late does no harm; `disposeLate` closes what such a result has opened.
 */
export function abortable<T>(
  operation: Promise<T>,
  signal?: AbortSignal,
  disposeLate?: (value: T) => unknown,
): Promise<T> {
  if (!signal) return operation
  return new Promise<T>((resolve, reject) => {
    let abandoned = false
    const giveUp = () => {
      abandoned = true
      reject(abortError(signal))
    }
    signal.addEventListener('abort', giveUp, { once: true })
    if (signal.aborted) giveUp()
    operation.then(
      (value) => {
        signal.removeEventListener('abort', giveUp)
        if (!abandoned) resolve(value)
        else if (disposeLate)
          void Promise.resolve(value)
            .then(disposeLate)
            .catch(() => {})
      },
      (error) => {
        signal.removeEventListener('abort', giveUp)
        reject(error)
      },
    )
  })
}

/** A signal that fires with the first of the given ones. */
export function anySignal(...signals: (AbortSignal | undefined)[]): AbortSignal | undefined {
  const given = signals.filter((signal) => signal !== undefined)
  return given.length > 1 ? AbortSignal.any(given) : given[0]
}
