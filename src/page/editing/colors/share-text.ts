import {
  DEFAULT_CARD_COLOR_PRESETS,
  DEFAULT_COLOR_PRESETS,
  normalizeColorPresets,
} from '#shared/preferences/ui-preferences'
import { isCardColor } from '#shared/show/card-fields'

/** The operator's two palettes, as they travel from one installation to another. */
export interface ColorPalettes {
  card: string[]
  tag: string[]
}

const TYPE = 'ombrixlive.color-palette'
const VERSION = 1
const MAX_LENGTH = 4096

/** A palette that isn't one is written as the defaults. */
export function encodeColorPalette(card: readonly string[], tag: readonly string[]): string {
  return JSON.stringify({
    type: TYPE,
    version: VERSION,
    card: normalizeColorPresets(card, DEFAULT_CARD_COLOR_PRESETS),
    tag: normalizeColorPresets(tag, DEFAULT_COLOR_PRESETS),
  })
}

/** Throws words for the operator when the text holds no palettes. */
export function decodeColorPalette(text: string): ColorPalettes {
  if (text.trim() === '' || text.length > MAX_LENGTH) {
    throw new Error('请粘贴有效的 Ombrixlive 色卡分享内容')
  }
  const shared = parse(text)
  if (typeof shared !== 'object' || shared === null) throw new Error('这不是 Ombrixlive 色卡')
  const { type, version, card, tag } = shared as Record<string, unknown>
  if (type !== TYPE || version !== VERSION) throw new Error('不支持此色卡格式或版本')
  return { card: readPalette(card), tag: readPalette(tag) }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Error('色卡内容不完整，请重新复制')
  }
}

function readPalette(value: unknown): string[] {
  if (!Array.isArray(value) || value.length !== 8 || !value.every(isCardColor)) {
    throw new Error('卡片和标签色卡都需要 8 个有效颜色')
  }
  return value.map((color: string) => color.toUpperCase())
}
