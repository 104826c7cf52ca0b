import type { CSSProperties } from 'react'
import { isCardColor } from '#shared/show/card-fields'
import { Icon } from '../../controls/icon'
import { MARK, marked } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import './color-palette.css'
import { inkOn } from '../text/cue-style'

/** Papers of notes and programme sheets. */
export const NOTE_BACKGROUND_PRESETS: readonly string[] = [
  '#E6B6B5',
  '#E7CAA3',
  '#D2DDA8',
  '#AED8B5',
  '#A8D5D4',
  '#B1C5E6',
  '#C7B6DF',
  '#DFB3D2',
]

export interface ColorPaletteProps {
  value: string | undefined
  /** What the colour is while none was chosen. */
  defaultColor?: string | undefined
  /** The selected cards have different colours. */
  mixed?: boolean
  disabled?: boolean
  /** None goes back to the default. While the operator is still choosing, every colour on the way comes too. */
  onChange: (color: string | undefined, choosing?: boolean) => void
  /** By default the operator's own palette of the kind. */
  presets?: readonly string[] | undefined
  paletteKind?: 'card' | 'tag'
  label?: string
}

/** A row of colours, with one of the operator's own choice and the way back to the default. */
export function ColorPalette({
  value,
  defaultColor,
  mixed = false,
  disabled = false,
  onChange,
  presets,
  paletteKind = 'card',
  label = '色条颜色',
}: ColorPaletteProps) {
  const { cardColorPresets, tagColorPresets } = useUiPreferences()
  const colors = presets ?? (paletteKind === 'tag' ? tagColorPresets : cardColorPresets)
  const custom = [value, defaultColor, colors[0]].find(isCardColor)
  return (
    <div className="color-palette" {...marked(MARK.keyExempt)}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid everywhere */}
      <div className="swatches" role="group" aria-label={t('预设颜色')}>
        {colors.map((color) => {
          const chosen = !mixed && value?.toUpperCase() === color
          return (
            <button
              key={color}
              type="button"
              className="swatch"
              style={{ '--colour': color, color: inkOn(color) } as CSSProperties}
              aria-label={`${t(label)} ${color}`}
              aria-pressed={chosen}
              disabled={disabled}
              onClick={() => onChange(color)}
            >
              {chosen && <Icon name="check" />}
            </button>
          )
        })}
      </div>
      <div className="color-choice">
        <label className="color-custom">
          <input
            type="color"
            aria-label={t('自定义颜色')}
            value={custom?.toLowerCase()}
            disabled={disabled}
            onChange={(event) => onChange(event.target.value, true)}
          />
          <span className="cut">{t('自定义颜色')}</span>
        </label>
        <button
          type="button"
          className="button quiet dense"
          disabled={disabled}
          onClick={() => onChange(undefined)}
        >
          {t('恢复默认')}
        </button>
      </div>
    </div>
  )
}
