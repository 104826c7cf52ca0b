/*
 * Sends palettes through the share text and back, and checks the message for each way in which a
 * text can be refused.
 */
import { expect, test } from 'vitest'
import { DEFAULT_CARD_COLOR_PRESETS } from '#shared/preferences/ui-preferences'
import { decodeColorPalette, encodeColorPalette } from './share-text'

const eight = (color: string) => Array<string>(8).fill(color)
/**
 * `patch` comes last, so it can replace a field or add an unknown one.
 */
const shared = (patch: object) =>
  JSON.stringify({
    type: 'ombrixlive.color-palette',
    version: 1,
    card: eight('#abcdef'),
    tag: eight('#012345'),
    ...patch,
  })

test('palettes travel as one text; one that is damaged leaves as the defaults', () => {
  // Seven colours make no palette, so the card side is written as the defaults while the tag side
  // stays.
  const text = encodeColorPalette(eight('#abcdef').slice(1), eight('#012345'))
  expect(text).toMatch(/^{"type":"ombrixlive.color-palette","version":1,"card":\["#923D37",/)
  expect(decodeColorPalette(text)).toEqual({ card: [...DEFAULT_CARD_COLOR_PRESETS], tag: eight('#012345') })
  expect(decodeColorPalette(shared({ note: 'of a later version' })).card).toEqual(eight('#ABCDEF'))
})

// '[]' passes the test for an object and fails on its missing type, hence another message than for
// 'null' and '7'.
test.each([
  [' \n', '请粘贴有效的 Ombrixlive 色卡分享内容'],
  [shared({ more: 'x'.repeat(4096) }), '请粘贴有效的 Ombrixlive 色卡分享内容'],
  ['{', '色卡内容不完整，请重新复制'],
  ['null', '这不是 Ombrixlive 色卡'],
  ['7', '这不是 Ombrixlive 色卡'],
  ['[]', '不支持此色卡格式或版本'],
  [shared({ version: '1' }), '不支持此色卡格式或版本'],
  [shared({ tag: eight('#012345').slice(1) }), '卡片和标签色卡都需要 8 个有效颜色'],
  [shared({ card: eight('red') }), '卡片和标签色卡都需要 8 个有效颜色'],
])('%.40s is refused: %s', (text, message) => {
  expect(() => decodeColorPalette(text)).toThrow(message)
})
