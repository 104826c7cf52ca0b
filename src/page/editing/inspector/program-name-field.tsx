import type { ProgramTrack } from '#shared/show/records'
import { cutText } from '#shared/text/cut'
import '../../controls/field.css'
import { t } from '../../text/i18n'
import { useCardText } from './use-card-text'

const LONGEST = 160

interface ProgramNameFieldProps {
  card: ProgramTrack
  disabled: boolean
  onChange: (name: string) => void
}

/** The name of a running order; another card needs another field. */
export function ProgramNameField({ card, disabled, onChange }: ProgramNameFieldProps) {
  const field = useCardText({
    value: card.programName ?? card.title,
    bounded: (text) => cutText(text, LONGEST),
    commit: onChange,
  })
  return (
    <input
      type="text"
      className="field"
      aria-label={t('节目单名称')}
      title={t('节目单名称')}
      placeholder={t('未命名节目单')}
      disabled={disabled}
      {...field}
    />
  )
}
