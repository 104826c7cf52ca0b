import { kept } from '../../common/storage'

const KEY = 'ombrix-stage-client-id'

/** Random digits that also a page from plain HTTP can make. */
export function randomHex(bytes: number): string {
  const values = crypto.getRandomValues(new Uint8Array(bytes))
  return Array.from(values, (value) => value.toString(16).padStart(2, '0')).join('')
}

/** By this the computer knows who confirmed, also after a reload. */
export function readClientId(): string {
  const known = kept.read(KEY)
  if (known && /^[A-Za-z0-9_-]{8,96}$/.test(known)) return known
  const id = randomHex(16)
  kept.write(KEY, id)
  return id
}

/** Desktop browsers have the function, and nothing that could shake. */
export function canVibrate(): boolean {
  const { userAgent, maxTouchPoints } = navigator
  const { userAgentData } = navigator as { userAgentData?: { mobile?: boolean } }
  const isMobile =
    userAgentData?.mobile === true ||
    /Android|iPhone|iPad|iPod/.test(userAgent) ||
    (/Macintosh/.test(userAgent) && maxTouchPoints > 1)
  return isMobile && typeof navigator.vibrate === 'function'
}
