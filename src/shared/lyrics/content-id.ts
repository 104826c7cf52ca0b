import type { LyricLine } from './records'

/** What a document is named by. The order of the fields counts: another order gives another identifier. */
export interface LyricContent {
  readonly fileName: string
  readonly title?: string
  readonly artist?: string
  readonly lines: readonly LyricLine[]
}

function hash(text: string, start: number, factor: number): string {
  let value = start
  for (let at = 0; at < text.length; at += 1) value = Math.imul(value ^ text.charCodeAt(at), factor)
  return (value >>> 0).toString(16).padStart(8, '0')
}

/** Two independent hashes of the text's UTF-16 units, as 16 hexadecimal digits. */
export const textHash = (text: string): string =>
  hash(text, 0x811c9dc5, 0x01000193) + hash(text, 0x85ebca77, 0xc2b2ae3d)

/** The same words under the same name have the same identifier on every computer. */
export const contentId = (content: LyricContent): string => `lrc-${textHash(JSON.stringify(content))}`
