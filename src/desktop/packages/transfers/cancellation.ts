import { t } from '../../text/localization'

/** Fails when the transfer has been cancelled. Long work asks between its units. */
export function checkTransfer(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw Object.assign(new Error(t('任务已取消')), { code: 'transfer_canceled' })
}
