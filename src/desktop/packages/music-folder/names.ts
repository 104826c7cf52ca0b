import { cutText } from '#shared/text/cut'
import { namesDevice } from '#shared/text/device-names'
import { t } from '../../text/localization'

const MAX_LENGTH = 120
/** Of one name on the disks that count bytes. */
const MAX_BYTES = 250

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const REFUSED = /[\\/:*?"<>|\u0000-\u001f\u007f-\u009f]/g

/** A readable name that Windows, macOS and Linux all accept; the ending is kept whole. */
export function portableName(name: string, ending = ''): string {
  const fits = (stem: string) =>
    stem.length + ending.length <= MAX_LENGTH && Buffer.byteLength(stem + ending) <= MAX_BYTES
  // A dot in front would hide it, one at the end is dropped by Windows.
  const trimmed = (stem: string) => stem.replace(/^[. ]+|[. ]+$/g, '')
  const usual = name.normalize('NFC').replace(/^[. ]+/, '')
  let stem = trimmed(cutText(usual, MAX_LENGTH).replace(REFUSED, '-'))
  while (!fits(stem)) stem = trimmed(cutText(stem, stem.length - 1))
  const usable = stem || t('未命名')
  return (namesDevice(usable) ? `_${usable}` : usable) + ending
}

/** Gives out names within one folder: what differs only in letter case or in its form is the same to some disk. */
export class FreeNames {
  readonly #taken = new Set<string>()

  take(name: string, ending = ''): string {
    let free = portableName(name, ending)
    for (let number = 2; this.#taken.has(keyOf(free)); number += 1) {
      free = portableName(name, ` (${number})${ending}`)
    }
    this.#taken.add(keyOf(free))
    return free
  }
}

const keyOf = (name: string) => name.normalize('NFKC').toLowerCase()
