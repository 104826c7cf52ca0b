import { namesDevice } from '../text/device-names'
import { utf8Length } from '../text/utf8-length'

/** Leaves room on every disk for what is added while a song is received. */
const MAX_BYTES = 190
/** A video becomes a song with this ending. */
export const VIDEO_SOUND = '.m4a'

/** What some disk refuses, what hides or turns a name, and halves of characters, which no address can carry. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const REFUSED = /[<>:/\\|?*"\u0000-\u001f\u007f\u202a-\u202e\u2066-\u2069\ud800-\udfff]/gu

/** The last dot and what follows, in lower case; empty without a dot. */
export function suffixOf(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot).toLowerCase()
}

/** Whether the inbox keeps a file of this name; `types` are the extensions that it takes. */
export function validName(name: unknown, types: ReadonlySet<string>): name is string {
  return (
    typeof name === 'string' &&
    name === name.trim() &&
    !name.startsWith('.') &&
    utf8Length(name) <= MAX_BYTES &&
    name.search(REFUSED) < 0 &&
    !namesDevice(name) &&
    types.has(suffixOf(name))
  )
}

/** A name that `validName` accepts, as near as possible to the given one. The suffix stands already. */
export function acceptedName(stem: string, suffix: string, fallback: string): string {
  const usable = stem.replace(REFUSED, '_').replace(/^[.\s]+/, '')
  let name = namesDevice(usable + suffix) ? `_${usable}` : usable
  // The song of a video must have room for its own ending.
  const room = MAX_BYTES - Math.max(suffix.length, VIDEO_SOUND.length)
  while (utf8Length(name) > room) name = Array.from(name).slice(0, -1).join('')
  return (name.trim() || fallback) + suffix
}
