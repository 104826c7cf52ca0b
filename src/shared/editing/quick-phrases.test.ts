/*
 * Checks the two ways into the phrase library. A change from the user is refused as a whole with a
 * message at its first fault, while a stored document is repaired entry by entry and falls back to
 * the defaults. The last test joins both: what the repair returns must pass the strict check.
 */
import { describe, expect, it } from 'vitest'
import {
  DEFAULT_CUE_QUICK_PHRASES,
  DEFAULT_STATE,
  normalizeCueQuickPhraseDocument,
  type Phrase,
  validateCueQuickPhrasePatch,
} from './quick-phrases'

const phrase = (text: string, id = 'one', kind: Phrase['kind'] = 'action') => ({ id, text, kind })
/**
 * Null means that the patch was accepted.
 */
const errorOf = (patch: unknown) => {
  const result = validateCueQuickPhrasePatch(patch)
  return result.ok ? null : result.error
}

describe('a change of the library', () => {
  it('keeps what it leaves out, and stores clean texts', () => {
    // Tab, line break and the wide ideographic space all count as blanks: a run becomes one space,
    // and the ends are trimmed.
    const own = { phrases: [phrase('  上\t\n 场　')], collapsed: false }
    const first = validateCueQuickPhrasePatch({ phrases: own.phrases })
    expect(first).toEqual({ ok: true, state: { phrases: [phrase('上 场')], collapsed: false } })
    expect(validateCueQuickPhrasePatch({ collapsed: true }, first.ok ? first.state : undefined)).toEqual({
      ok: true,
      state: { phrases: [phrase('上 场')], collapsed: true },
    })
  })

  // A field that is present but undefined is refused, unlike a missing one. Length counts code
  // points, so 20 emoji pass although they take 40 UTF-16 units.
  it.each([
    ['词库数据无效，请重新编辑。', []],
    ['词库数据无效，请重新编辑。', { version: 1, collapsed: true }],
    ['折叠设置无效。', { collapsed: undefined }],
    ['词条列表无效。', { phrases: undefined }],
    [
      '最多保存 32 个快捷词条。',
      { phrases: Array.from({ length: 33 }, (_, at) => phrase(`${at}`, `${at}`)) },
    ],
    ['词条标识无效或重复，请重新添加。', { phrases: [phrase('a', 'a b')] }],
    ['词条标识无效或重复，请重新添加。', { phrases: [phrase('a'), phrase('b')] }],
    ['词条分类无效。', { phrases: [phrase('a', 'a', 'other' as 'action')] }],
    ['词条不能为空，请填写或删除空词条。', { phrases: [phrase(' \t\n')] }],
    ['每个快捷词条最多 20 个字符。', { phrases: [phrase('🎬'.repeat(21))] }],
    [null, { phrases: [phrase('🎬'.repeat(20))] }],
    ['词条重复，请修改或删除重复项。', { phrases: [phrase('Spot'), phrase('SPOT ', 'two')] }],
  ])('%s', (error, patch) => {
    expect(errorOf(patch)).toBe(error)
  })
})

describe('a stored library', () => {
  const read = (phrases: unknown[], fields = {}) =>
    normalizeCueQuickPhraseDocument({ version: 1, phrases, ...fields })
  const many = (count: number) => Array.from({ length: count }, (_, at) => phrase(`${at}`, `${at}`))

  it.each([null, [], { phrases: [] }, { version: 2, phrases: [] }])('%j counts as the defaults', (value) => {
    // `toBe` asks for the shared frozen object itself, not an equal copy.
    expect(normalizeCueQuickPhraseDocument(value)).toBe(DEFAULT_STATE)
  })

  it('may be empty; with nothing usable in it, it has the defaults', () => {
    expect(read([], { collapsed: true })).toEqual({ phrases: [], collapsed: true })
    expect(read([7, { text: 'a' }], { collapsed: 1 })).toEqual(DEFAULT_STATE)
    // The 256 nulls use up the entries that are looked at, so the three good phrases behind them
    // are never reached.
    expect(read([...Array(256).fill(null), ...many(3)]).phrases).toEqual(DEFAULT_CUE_QUICK_PHRASES)
  })

  it('keeps the first 32 phrases, and gives a taken identifier anew', () => {
    expect(read(many(40)).phrases).toEqual(many(32))
    // The third entry, at index 2, finds `x` taken and then `recovered-2` too, so it gets a
    // further suffix.
    const ids = read([phrase('a', 'recovered-2'), phrase('b', 'x'), phrase('c', 'x')]).phrases.map(
      ({ id }) => id,
    )
    expect(ids).toEqual(['recovered-2', 'x', 'recovered-2-1'])
  })

  it('can always be saved again, whatever was cut off its texts', () => {
    const { phrases } = read([
      phrase(`${'x'.repeat(19)} and more`),
      phrase('x'.repeat(19), 'two'),
      phrase('y', 'three'),
    ])
    // Cut to 20 characters, the first text ends in a blank; trimmed to 19 it equals the second,
    // which is dropped as a duplicate.
    expect(phrases.map(({ text }) => text)).toEqual(['x'.repeat(19), 'y'])
    expect(errorOf({ phrases })).toBeNull()
  })
})
