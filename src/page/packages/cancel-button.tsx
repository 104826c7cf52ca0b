import { Button } from '../controls/button'
import { t } from '../text/i18n'

interface CancelTransferProps {
  onCancel: () => void
  canceling: boolean
  cancelConfirming: boolean
}

/** Cancels a transfer, and once more when the first request didn't end it. */
export function CancelTransferButton({ onCancel, canceling, cancelConfirming }: CancelTransferProps) {
  const label = cancelConfirming ? '正在确认…' : canceling ? '再次确认取消' : '取消任务'
  return (
    <Button disabled={cancelConfirming} onClick={onCancel}>
      {t(label)}
    </Button>
  )
}
