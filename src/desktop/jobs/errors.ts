import { type AudioFailure, MEDIA_ERROR_CODES, type MediaErrorCode } from '#shared/media/records'
import { errorCode } from '../storage/files'
import { t } from '../text/localization'

/** What can be wrong with a job; only the codes of `MEDIA_ERROR_CODES` reach the page as they are. */
export type JobErrorCode =
  | MediaErrorCode
  | 'extraction_timeout'
  | 'extraction_size_limit'
  | 'extractor_unavailable'
  | 'invalid_source'
  | 'invalid_video'
  | 'unsupported_type'
  | 'unsupported_audio'
  | 'no_audio'
  | 'empty_audio'

/** A failed media job. The message is the Chinese text shown to the operator; what isn't known is no field. */
export class MediaError extends Error {
  readonly code?: JobErrorCode
  /** The end of what the tool wrote about it. */
  declare details?: string
  /** Settles when a killed tool that had not exited in time is gone; until then it may still write. */
  declare toolGone?: Promise<void>

  constructor(message: string, code?: JobErrorCode, cause?: unknown) {
    super(message, cause === undefined ? undefined : { cause })
    this.name = 'MediaError'
    if (code) this.code = code
  }
}

export function audioError(message: string, code?: JobErrorCode, cause?: unknown): MediaError {
  return new MediaError(message, code, cause)
}

/** Waits for a killed tool that is still running, so that nobody reports or cleans up before it is gone. */
export async function untilToolGone(error: unknown): Promise<void> {
  if (error instanceof MediaError) await error.toolGone
}

/** The failure as the page gets it, in the operator's language. */
export function audioFailure(error: unknown): AudioFailure {
  const code = errorCode(error)
  const message = error instanceof Error ? error.message : ''
  return {
    ok: false,
    error: {
      code: MEDIA_ERROR_CODES.find((known) => known === code) ?? 'preparation_unavailable',
      message: t(message || '素材检查失败'),
    },
  }
}
