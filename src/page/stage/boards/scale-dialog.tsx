import { Button } from '../../controls/button'
import { Dialog } from '../../controls/surfaces/dialog'
import { t } from '../../text/i18n'
import type { ChangeDisplay } from '../display-settings'
import { ScaleSlider } from './scale-slider'

interface ScaleDialogProps {
  scale: number
  change: ChangeDisplay
  onClose: () => void
}

/** Sizes everything on a board. It stands outside the board, so that it keeps its own size meanwhile. */
export function ScaleDialog({ scale, change, onClose }: ScaleDialogProps) {
  return (
    <Dialog
      className="board-scale-dialog"
      eyebrow={t('仅此看板')}
      title={t('界面缩放')}
      firstFocus={(box) => box.querySelector('input')}
      onClose={onClose}
    >
      <div className="dialog-body">
        <output className="figure">
          {scale}
          <small>%</small>
        </output>
        <ScaleSlider label="界面缩放" value={scale} onChange={(scale) => change({ scale })} />
        <div className="marks figure" aria-hidden="true">
          <span>80%</span>
          <span>200%</span>
        </div>
      </div>
      <footer>
        <Button disabled={scale === 100} onClick={() => change({ scale: 100 })}>
          {`${t('恢复默认')} 100%`}
        </Button>
      </footer>
    </Dialog>
  )
}
