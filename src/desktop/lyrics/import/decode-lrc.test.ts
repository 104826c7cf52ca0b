/*
 * Checks that decodeLrc gives the same text for each encoding it tries, and refuses the rest in
 * words.
 */
import { expect, test } from 'vitest'
import { decodeLrc } from './decode-lrc'

const TEXT = '[00:01]晴天'
const utf16 = (text: string) => Buffer.from(text, 'utf16le')

// TextDecoder drops one leading mark and decodeLrc a second. Where the last byte is cut off, the
// incomplete character vanishes without an error.
test.each<[string, Uint8Array]>([
  ['UTF-8', Buffer.from(TEXT)],
  ['UTF-8 with a mark, or two', Buffer.from(`\ufeff\ufeff${TEXT}`)],
  ['UTF-16, low byte first', utf16(`\ufeff${TEXT}`)],
  ['UTF-16, high byte first', utf16(`\ufeff${TEXT}`).swap16()],
  ['GB18030', Buffer.concat([Buffer.from('[00:01]'), Buffer.from('c7e7ccec', 'hex')])],
  ['UTF-8 that broke off within a character', Buffer.from(`${TEXT}天`).subarray(0, -1)],
  ['UTF-16 that broke off within a character', utf16(`\ufeff${TEXT}天`).subarray(0, -1)],
])('%s is read', (_, bytes) => {
  expect(decodeLrc(bytes)).toBe(TEXT)
})

// The second sample begins with neither UTF-16 mark, so UTF-8 and GB18030 are both tried and fail.
test.each<[string, Uint8Array, string]>([
  ['nothing', new Uint8Array(), '歌词文件为空'],
  ['what is text in no encoding', Buffer.from('ff00ff', 'hex'), '歌词文件编码无法读取'],
  ['more than a megabyte', new Uint8Array(2 ** 20 + 1), '歌词文件超过 1 MB'],
])('%s is refused', (_, bytes, message) => {
  expect(() => decodeLrc(bytes)).toThrow(message)
})
