import { type ShortcutUtility, utilityFields } from '#shared/keyboard/assignment'
import { ShortcutFeedback } from '../controls/shortcut-feedback'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { KeyControls } from './key-controls'
import { useSettingsRecorder } from './use-settings-recorder'

interface UtilityShortcutProps {
  utility: ShortcutUtility
  /** Source texts: whose key it is, and what stands before it where that is something else. */
  label: string
  title?: string
}

/** The key of ducking or of markers, with a recorder of its own. */
export function UtilityShortcut({ utility, label, title = label }: UtilityShortcutProps) {
  const chord = useUiPreferences()[utilityFields[utility]]
  const { button, feedback, clear } = useSettingsRecorder({ kind: 'utility', utility })
  return (
    <div className="shortcut-row">
      <span>{t(title)}</span>
      <KeyControls label={t(label)} value={chord} button={button} onClear={clear} />
      {(feedback.message || feedback.fallback) && <ShortcutFeedback {...feedback} />}
    </div>
  )
}
