import { isIP } from 'node:net'

const MAX_LENGTH = 4096

/** Two labels or more; the last begins with a letter, which no IP address does. */
const DNS_NAME = /^(?:[a-z0-9](?:[a-z0-9-]*[a-z0-9])?\.)+[a-z][a-z0-9-]*$/

const RESERVED_ENDINGS = [
  '.localhost',
  '.local',
  '.internal',
  '.lan',
  '.home',
  '.test',
  '.invalid',
  '.example',
  '.onion',
  '.arpa',
]

/** The normal form of a link that may leave the program for the system's browser, or null. */
export function publicHttpsLink(link: unknown): string | null {
  if (typeof link !== 'string' || link.length > MAX_LENGTH || !URL.canParse(link)) return null
  const url = new URL(link)
  const host = url.hostname.replace(/\.$/, '').toLowerCase()
  const refused =
    url.protocol !== 'https:' ||
    url.username !== '' ||
    url.password !== '' ||
    url.port !== '' ||
    isIP(host) !== 0 ||
    !DNS_NAME.test(host) ||
    RESERVED_ENDINGS.some((ending) => host.endsWith(ending))
  return refused ? null : url.href
}
