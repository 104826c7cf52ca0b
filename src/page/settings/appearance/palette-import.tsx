import { type CSSProperties, useId, useState } from 'react'
import { Button } from '../../controls/button'
import { type ColorPalettes, decodeColorPalette } from '../../editing/colors/share-text'
import { t } from '../../text/i18n'
import type { Told } from './palettes'

interface PaletteImportProps {
  onTell: (told: Told | null) => void
  onImport: (palettes: ColorPalettes) => void
}

/** Takes palettes that somebody shared: they are seen before they replace anything. */
export function PaletteImport({ onTell, onImport }: PaletteImportProps) {
  const [text, setText] = useState('')
  const [preview, setPreview] = useState<ColorPalettes | null>(null)
  const id = useId()

  function read(): void {
    try {
      setPreview(decodeColorPalette(text))
      onTell(null)
    } catch (error) {
      setPreview(null)
      onTell({ text: (error as Error).message, error: true })
    }
  }

  return (
    <div className="palette-import">
      <label htmlFor={id}>{t('粘贴分享内容')}</label>
      <textarea
        id={id}
        className="field"
        rows={3}
        maxLength={4096}
        spellCheck={false}
        placeholder={t('将收到的色卡内容粘贴到这里')}
        value={text}
        onChange={(event) => {
          setText(event.target.value)
          setPreview(null)
          onTell(null)
        }}
      />
      {preview && (
        <>
          <PalettePreview palette={preview} />
          <p className="note">{t('确认后分别导入卡片 8 色和标签 8 色，已有歌曲配色保持不变。')}</p>
        </>
      )}
      <div className="row">
        <Button disabled={text.trim() === ''} onClick={read}>
          {t('预览色卡')}
        </Button>
        {preview && (
          <Button look="primary" onClick={() => onImport(preview)}>
            {t('确认导入')}
          </Button>
        )}
      </div>
    </div>
  )
}

function PalettePreview({ palette: { card, tag } }: { palette: ColorPalettes }) {
  const rows = [
    ['卡片颜色', card],
    ['标签标记颜色', tag],
  ] as const
  return rows.map(([title, colors]) => (
    <div key={title}>
      <p>{t(title)}</p>
      <div className="swatches">
        {colors.map((color, at) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: two places can hold one colour
            key={at}
            className="swatch"
            title={color}
            style={{ '--colour': color } as CSSProperties}
          />
        ))}
      </div>
    </div>
  ))
}
