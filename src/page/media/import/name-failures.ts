import { t } from '../../text/i18n'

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
