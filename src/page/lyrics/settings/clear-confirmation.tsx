/*
 * Asks before all lyric links are cleared and passes the answer to its caller, changing nothing
 * itself. The dialog is drawn into the document body, outside the markup of its parent.
 */
import { createPortal } from 'react-dom'
import { FormDialog } from '../../controls/surfaces/form-dialog'
import { MARK, marked } from '../../marks'
import { t } from '../../text/i18n'

interface ClearLyricsConfirmationProps {
  /** Songs that would lose their lyrics. */
  count: number
  /**
   * Blocks confirming in addition to a `count` of 0, which blocks it by itself.
   */
  disabled: boolean
  onCancel: () => void
  onConfirm: () => void
}

export function ClearLyricsConfirmation({
  count,
  disabled,
  onCancel,
  onConfirm,
}: ClearLyricsConfirmationProps) {
  return createPortal(
    <FormDialog
      {...marked(MARK.lyricsModal, MARK.keyExempt)}
      eyebrow="LYRICS"
      title={t('清除所有歌词关联？')}
      confirm={t('确认清除关联')}
      danger
      disabled={disabled || count === 0}
      onClose={onCancel}
      onConfirm={onConfirm}
    >
      <p>
        {t(
          '将清除全部演出中 {0} 首音乐的歌词关联和时间微调。音乐与歌词库文件都会保留，可重新自动或手动匹配。',
          [count],
        )}
      </p>
    </FormDialog>,
    document.body,
  )
}
