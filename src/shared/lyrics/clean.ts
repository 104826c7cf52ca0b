// Control characters other than tabs and line ends, and the marks that turn the direction of writing.
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const FORBIDDEN = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f\u202a-\u202e\u2066-\u2069]/g
const BREAKS = /[\r\n\t\u2028\u2029]+/g
// Either of them. Hardly a line has any, and looking for both at once is half the work.
// biome-ignore lint/suspicious/noControlCharactersInRegex: as above
const UNCLEAN = /[\u0000-\u001f\u007f\u2028-\u202e\u2066-\u2069]/

/** A piece of a line: its edge blanks belong to it. */
export function cleanSegment(text: string): string {
  if (!UNCLEAN.test(text)) return text
  return text.replace(FORBIDDEN, '').replace(BREAKS, ' ')
}

export function cleanLyricText(text: string): string {
  return cleanSegment(text).trim()
}

/** A path's last component, whatever system wrote it. */
export const fileNameOf = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
