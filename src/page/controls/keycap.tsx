import { displayShortcut, type ShortcutChord } from '#shared/keyboard/shortcuts'
import './recorder.css'
import { t } from '../text/i18n'

interface ShortcutKeycapProps {
  value: ShortcutChord | null | undefined
  platform: string
}

/** A key combination, as the caps of its keys. */
export function ShortcutKeycap({ value, platform }: ShortcutKeycapProps) {
  if (!value) return <span className="soft">{t('未设置')}</span>
  return (
    <span className="keycap" role="img" aria-label={displayShortcut(value, platform, t)}>
      {value.split('+').map((piece) => (
        <kbd key={piece}>{displayShortcut(piece, platform, t)}</kbd>
      ))}
    </span>
  )
}
