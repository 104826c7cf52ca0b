import { type CSSProperties, useState } from 'react'
import { twoDigits } from '#shared/text/time'
import { Button } from '../../controls/button'
import { TextField } from '../../controls/field'
import { Slider } from '../../controls/slider'
import {
  type PaletteBrightness,
  readPaletteBrightness,
  setPaletteBrightness,
} from '../../editing/colors/brightness'
import { inkOn } from '../../editing/text/cue-style'
import { t } from '../../text/i18n'

interface PaletteEditorProps {
  /** Source texts. */
  title: string
  detail: string
  colors: readonly string[]
  defaults: readonly string[]
  onChange: (colors: string[]) => void
}

interface Editing {
  /** The stored colours from which the records were read. */
  colors: string
  /** With the hue that black and white have lost. */
  records: readonly PaletteBrightness[]
  /** What is typed as a hexadecimal colour. */
  draft: string | null
  invalid: boolean
}

/** The keys that move a slider. */
const MOVING = new Set([
  ...['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'],
  ...['Home', 'End', 'PageUp', 'PageDown'],
])

function readPalette(colors: readonly string[], previous?: Editing): Editing {
  const records = colors.map((color, at) => readPaletteBrightness(color, previous?.records[at]))
  return { colors: `${colors}`, records, draft: null, invalid: false }
}

/** Eight colours to choose from: each one is picked, typed, or made lighter and darker. */
export function PaletteEditor({ title, detail, colors, defaults, onChange }: PaletteEditorProps) {
  const [selected, setSelected] = useState(0)
  const [known, setEditing] = useState(() => readPalette(colors))
  const editing = known.colors === `${colors}` ? known : readPalette(colors, known)
  if (editing !== known) setEditing(editing)

  const { records, draft, invalid } = editing
  const record = records[selected]!
  const name = t(title)
  const number = selected + 1

  function change(color: string): void {
    setEditing({ ...editing, draft: null, invalid: false })
    if (color.toUpperCase() !== colors[selected]) onChange(colors.with(selected, color.toUpperCase()))
  }
  function commitDraft(): void {
    if (draft === null) return
    const color = draft.startsWith('#') ? draft : `#${draft}`
    if (/^#[0-9a-f]{6}$/i.test(color)) change(color)
    else setEditing({ ...editing, invalid: true })
  }
  /** What was previewed while the slider moved is written when it is let go. */
  const commitBrightness = () => {
    if (record.color !== colors[selected]) change(record.color)
  }

  return (
    <div className="palette-editor">
      <header className="row">
        <div>
          <strong>{name}</strong>
          <p className="note">{t(detail)}</p>
        </div>
        <Button
          look="quiet"
          dense
          onClick={() => {
            setEditing(readPalette(defaults))
            onChange([...defaults])
          }}
        >
          {t('恢复默认')}
        </Button>
      </header>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid everywhere */}
      <div className="swatches" role="group" aria-label={name}>
        {records.map(({ color }, at) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: two places can hold one colour
            key={at}
            type="button"
            className="swatch figure"
            style={{ '--colour': color, color: inkOn(color) } as CSSProperties}
            aria-label={`${name} ${at + 1} ${color}`}
            aria-pressed={at === selected}
            onClick={() => setSelected(at)}
          >
            {twoDigits(at + 1)}
          </button>
        ))}
      </div>
      <div className="palette-value">
        <input
          type="color"
          aria-label={`${name} ${t('自定义颜色')}`}
          value={record.color.toLowerCase()}
          onChange={(event) => change(event.target.value)}
        />
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the TextField */}
        <label className="row">
          HEX
          <TextField
            className="figure"
            aria-label={`${name} HEX`}
            maxLength={7}
            spellCheck={false}
            invalid={invalid}
            value={draft ?? record.color}
            onChange={(text) => setEditing({ ...editing, draft: text, invalid: false })}
            onBlur={commitDraft}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return
              event.preventDefault()
              commitDraft()
            }}
          />
        </label>
        <span className={invalid ? 'told error' : 'note'} role="status">
          {invalid ? t('请输入 6 位十六进制颜色') : `${t('正在编辑色块')} ${number}`}
        </span>
      </div>
      <div className="palette-brightness">
        <span>{t('亮度')}</span>
        <Slider
          aria-label={`${name} ${number} ${t('亮度')}`}
          aria-valuetext={`${Math.round(record.lightness)}%`}
          value={Math.round(record.lightness)}
          style={{ '--middle': setPaletteBrightness(record, 50).color } as CSSProperties}
          onChange={(percent) => {
            const moved = setPaletteBrightness(record, percent)
            setEditing({ ...editing, records: records.with(selected, moved), draft: null, invalid: false })
          }}
          onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
          onPointerUp={commitBrightness}
          onPointerCancel={commitBrightness}
          onKeyUp={(event) => MOVING.has(event.key) && commitBrightness()}
          onBlur={commitBrightness}
        />
        <output className="figure">{Math.round(record.lightness)}%</output>
      </div>
    </div>
  )
}
