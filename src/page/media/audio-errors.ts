import type { AudioFailure } from '#shared/media/records'

/** Everything but these proves nothing against the file: it may be tried again. */
const PROVEN_BAD = new Set(['invalid_audio', 'missing_media', 'unsupported_audio'])

/** A failure that its callers tell apart by code; the message is for the operator. */
export function inspectionError(message: string, code: string): Error & { code: string } {
  return Object.assign(new Error(message), { code })
}

export function errorCode(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === 'string' ? code : undefined
}

/** The answer of the desktop side, or its failure as an error: failures cross the bridge as data. */
export function unwrapAudioResult<Result extends object>(result: Result | AudioFailure): Result {
  if ('ok' in result && result.ok === false && 'error' in result) {
    throw inspectionError(result.error.message, result.error.code)
  }
  return result as Result
}

export const importCanceled = () => inspectionError('导入已取消', 'import_canceled')

export function checkImportSignal(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw importCanceled()
}

export function isAudioImportCanceled(error: unknown): boolean {
  return errorCode(error) === 'import_canceled'
}

export function isUnconfirmedAudioError(error: unknown): boolean {
  return !PROVEN_BAD.has(errorCode(error) ?? '')
}
