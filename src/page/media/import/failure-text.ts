import { refusalMessage } from '#shared/text/refusal-prefix'
import { t } from '../../text/i18n'

/** What a failure says to the operator; a refused request says it behind the bridge's own words. */
export function failureText(error: unknown): string {
  const message = error instanceof Error ? error.message : ''
  return refusalMessage(message) ?? message
}

/** A file that could not be brought in, or can't be played. */
export interface FileFailure {
  readonly fileName?: string | undefined
  readonly message: string
}

/** All of them in one message. */
export function nameFailures(failures: readonly FileFailure[]): string {
  return failures
    .map(({ fileName, message }) => (fileName ? t('{0}：{1}', [fileName, t(message)]) : t(message)))
    .join(t('；'))
}
