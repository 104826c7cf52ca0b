import { type CSSProperties, useState } from 'react'
import { DEFAULT_CARD_COLOR_PRESETS, DEFAULT_COLOR_PRESETS } from '#shared/preferences/ui-preferences'
import { Button } from '../../controls/button'
import { copyText } from '../../controls/copy-text'
import { Icon } from '../../controls/icon'
import { encodeColorPalette } from '../../editing/colors/share-text'
import { MARK, marked } from '../../marks'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { PaletteEditor } from './palette-editor'
import { PaletteImport } from './palette-import'

/** A source text about the last thing that was done. */
export interface Told {
  text: string
  error?: boolean
}

/** The colours that are offered for cards and tags, and their way to other players. */
export function PaletteSettings() {
  const { cardColorPresets } = useUiPreferences()
  return (
    <details className="palettes">
      <summary>
        <span>
          <strong>{t('色卡管理')}</strong>
          <small>{t('卡片与标签各 8 色，独立设置，共 16 色。')}</small>
        </span>
        {cardColorPresets.slice(0, 4).map((color, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two places can hold one colour
          <i key={at} className="dot" style={{ '--dot': color } as CSSProperties} />
        ))}
        <Icon name="down" />
      </summary>
      <Palettes />
    </details>
  )
}

function Palettes() {
  const { cardColorPresets, tagColorPresets } = useUiPreferences()
  const [importing, setImporting] = useState(false)
  const [told, setTold] = useState<Told | null>(null)
  /** Grows with each import: the editors then start afresh. */
  const [imports, setImports] = useState(0)

  async function copy(): Promise<void> {
    try {
      await copyText(encodeColorPalette(cardColorPresets, tagColorPresets))
      setTold({ text: '色卡已复制，可直接分享给其他用户' })
    } catch {
      setTold({ text: '复制失败，请重试', error: true })
    }
  }

  return (
    <div className="palettes-body" {...marked(MARK.keyExempt)}>
      <p className="note">{t('仅改变选色器中的预设，不修改已有卡片、文字或播放状态的颜色。')}</p>
      <PaletteEditor
        key={`card ${imports}`}
        title="卡片颜色"
        detail="用于音乐卡片的色条和整卡填色"
        colors={cardColorPresets}
        defaults={DEFAULT_CARD_COLOR_PRESETS}
        onChange={(colors) => setUiPreferences({ cardColorPresets: colors })}
      />
      <PaletteEditor
        key={`tag ${imports}`}
        title="标签标记颜色"
        detail="用于标签标记的字体颜色"
        colors={tagColorPresets}
        defaults={DEFAULT_COLOR_PRESETS}
        onChange={(colors) => setUiPreferences({ tagColorPresets: colors })}
      />
      <div className="row">
        <Button icon="copy" onClick={() => void copy()}>
          {t('复制分享色卡')}
        </Button>
        <Button
          icon="import"
          aria-expanded={importing}
          onClick={() => {
            setImporting(!importing)
            setTold(null)
          }}
        >
          {t('导入色卡')}
        </Button>
      </div>
      <p className="note">{t('分享包含卡片 8 色和标签 8 色，各自保留颜色与亮度，不会强制统一。')}</p>
      {importing && (
        <PaletteImport
          onTell={setTold}
          onImport={({ card, tag }) => {
            setUiPreferences({ cardColorPresets: card, tagColorPresets: tag })
            setImports(imports + 1)
            setImporting(false)
            setTold({ text: '色卡已导入，已有歌曲配色保持不变' })
          }}
        />
      )}
      {told && (
        <p className={told.error ? 'told error' : 'told'} role="status">
          {t(told.text)}
        </p>
      )}
    </div>
  )
}
