import { namesDevice } from '#shared/text/device-names'

const MAX_CHARACTERS = 72
/** Of one name on the disks that count bytes. */
const MAX_BYTES = 255

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const REFUSED = /[<>:"/\\|?*\u0000-\u001f]/g

/** The name under which a recording comes into the library. */
export function recordingFileName(title: unknown): string {
  const text = typeof title === 'string' ? title.replace(REFUSED, '').replace(/\.wav$/i, '') : ''
  const characters = [...text.trim().replace(/[. ]+$/, '')].slice(0, MAX_CHARACTERS)
  if (characters.length === 0) characters.push('录音卡')
  const name = () => `${namesDevice(characters.join('')) ? '_' : ''}${characters.join('')}.wav`
  while (Buffer.byteLength(name()) > MAX_BYTES) characters.pop()
  return name()
}
