import { describe, expect, it } from 'vitest'
import { frozen } from '../testing/cards'
import { lyrics } from '../testing/lyrics'
import {
  assertLyricsCatalogCapacity,
  EMPTY_CATALOG,
  mergeLyricsCatalog,
  normalizeLyricsCatalog,
} from './catalog'
import { MAX_CATALOG_SERIALIZED_BYTES } from './records'

const catalogOf = (...entries: unknown[]) => ({
  version: 1 as const,
  enabled: true,
  entries: entries as never[],
})

it('keeps the valid entries of a library, the first of each, as the records they are', () => {
  const [a, b] = [frozen(lyrics('a')), frozen(lyrics('b'))]
  const { entries } = normalizeLyricsCatalog(catalogOf(a, lyrics('a', { title: 'Other' }), 5, null, b))
  expect(entries[0]).toBe(a)
  expect(entries.slice(1)).toEqual([b])
  expect(normalizeLyricsCatalog({ ...catalogOf(a), enabled: 'yes' }).enabled).toBe(false)
  expect(normalizeLyricsCatalog({ ...catalogOf(a), version: 2 })).toEqual(EMPTY_CATALOG)
})

it('adds what it doesn’t hold yet, or nothing at all', () => {
  const library = frozen(catalogOf(lyrics('a')))
  const merged = mergeLyricsCatalog(library, [lyrics('b'), lyrics('a', { title: 'Other' }), lyrics('b')])
  expect(merged).toEqual(catalogOf(lyrics('a'), lyrics('b')))
  expect(() => mergeLyricsCatalog(library, [lyrics('c'), lyrics('d', { offsetMs: 0.5 })])).toThrow(
    '歌词数据无效',
  )
})

describe('the size of a library', () => {
  const withText = (id: string, characters: number) =>
    lyrics(id, {
      lines: Array.from({ length: characters / 512 }, (_, time) => ({ time, text: 'x'.repeat(512) })),
    })

  it('is limited in documents and in text', () => {
    const many = Array.from({ length: 5001 }, (_, at) => lyrics(`n${at}`))
    expect(assertLyricsCatalogCapacity(many.slice(1))).toBe(true)
    expect(() => assertLyricsCatalogCapacity(many)).toThrow('歌词库最多支持 5000 份歌词')
    const long = Array.from({ length: 65 }, (_, at) => withText(`l${at}`, 65536))
    expect(assertLyricsCatalogCapacity(long.slice(1))).toBe(true)
    expect(() => assertLyricsCatalogCapacity(long)).toThrow('歌词库文字总量超过上限')
  })

  it('is limited in the bytes of its file', () => {
    // Three bytes a character, a character of two units among them.
    const title = `${'词'.repeat(100)}🎤`
    const many = Array.from({ length: 4000 }, (_, at) =>
      lyrics(`n${at}`, { title, artist: '词'.repeat(250) }),
    )
    const fileSize = Buffer.byteLength(JSON.stringify(catalogOf(...many)).replace('true', 'false'))
    const filler = { text: '' }
    const room = MAX_CATALOG_SERIALIZED_BYTES - fileSize - Buffer.byteLength(JSON.stringify(filler)) - 1
    const full = { text: 'x'.repeat(room) }
    expect(assertLyricsCatalogCapacity([...many, full])).toBe(true)
    expect(() => assertLyricsCatalogCapacity([...many, { text: `${full.text}x` }])).toThrow(
      '歌词库总容量超过上限',
    )
    const loop: unknown[] = []
    loop.push(loop)
    expect(() => assertLyricsCatalogCapacity([loop])).toThrow('歌词库内容无效')
  })
})
