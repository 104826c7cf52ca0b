/*
 * Shows a swatch button that opens and closes a `ColorPalette` in a popover placed by that button.
 * The palette gets the caller's props unchanged, so choices go straight to the caller's
 * `onChange`, and the button shows a new colour once it comes back as `value`.
 */
import { type CSSProperties, useRef, useState } from 'react'
import { DEFAULT_MUSIC_CARD_FILL } from '#shared/show/card-fields'
import { Icon } from '../../controls/icon'
import { Popover } from '../../controls/surfaces/popover'
import { MARK, marked } from '../../marks'
import { t } from '../../text/i18n'
import './color-popover.css'
import { ColorPalette, type ColorPaletteProps } from './color-palette'

/** A button in the colour of something, and the palette that changes it. */
export function ColorPopover({ label, ...palette }: ColorPaletteProps) {
  const { value, defaultColor, mixed = false, disabled = false } = palette
  const trigger = useRef<HTMLButtonElement>(null)
  // Only the button and the popover's `onClose` change this, so choosing a colour leaves the
  // palette open for another try.
  const [open, setOpen] = useState(false)
  // Translated for the button alone. `ColorPalette` gets the raw `label`, because it translates
  // that itself.
  const name = t(label ?? '修改色条颜色')
  return (
    <span className="color-popover" {...marked(MARK.keyExempt)}>
      <button
        ref={trigger}
        type="button"
        className={mixed ? 'swatch mixed' : 'swatch'}
        style={{ '--colour': value ?? defaultColor ?? DEFAULT_MUSIC_CARD_FILL } as CSSProperties}
        aria-label={name}
        title={mixed ? t('多种颜色 · 点击批量修改') : name}
        aria-haspopup="dialog"
        aria-expanded={open}
        disabled={disabled}
        onClick={() => setOpen(!open)}
      >
        {mixed && <Icon name="some" />}
      </button>
      {open && (
        // Not a dialog: playback keys go on working while it is open.
        <Popover
          role="group"
          title={t(label ?? '色条颜色')}
          place={trigger}
          className="color-choices"
          onClose={() => setOpen(false)}
        >
          <ColorPalette {...palette} label={label} />
        </Popover>
      )}
    </span>
  )
}
