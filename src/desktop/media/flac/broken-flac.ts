/** The bytes are not those of a whole FLAC. */
export class BrokenFlac extends Error {}

export function requireValid(condition: boolean): asserts condition {
  if (!condition) throw new BrokenFlac('Not a whole FLAC')
}
