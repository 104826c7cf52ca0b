import type { ComponentProps } from 'react'
import { displayShortcut, type ShortcutChord } from '#shared/keyboard/shortcuts'
import './recorder.css'
import { MARK, marked } from '../marks'
import { t } from '../text/i18n'
import { StatusDot } from './badge'
import { ShortcutKeycap } from './keycap'

interface ShortcutCaptureButtonProps extends Omit<ComponentProps<'button'>, 'value' | 'children'> {
  value: ShortcutChord | null | undefined
  /** It waits for a key: until then every key of the window is its own. */
  capturing: boolean
  platform: string
  /** Whose key it is. */
  label: string
}

/** Shows a key combination, and records another one. */
export function ShortcutCaptureButton({
  value,
  capturing,
  platform,
  label,
  className,
  ...rest
}: ShortcutCaptureButtonProps) {
  const known = displayShortcut(value ?? '', platform, t)
  const texts = capturing
    ? { 'aria-label': t('为{0}录入按键', [label]), title: t('按下新按键；Esc 取消，Tab 离开') }
    : { 'aria-label': t('{0}：{1}，点击更换', [label, known]), title: t('点击录入按键') }
  return (
    <button
      {...rest}
      type="button"
      className={['recorder', className].filter(Boolean).join(' ')}
      {...texts}
      {...(capturing && marked(MARK.shortcutCapture))}
    >
      {capturing ? (
        <>
          <StatusDot colour="var(--danger-ink)" />
          <span>{t('请按新按键…')}</span>
        </>
      ) : (
        <ShortcutKeycap value={value} platform={platform} />
      )}
    </button>
  )
}
