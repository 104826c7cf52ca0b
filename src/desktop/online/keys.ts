import { createHash, createPublicKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isRecord } from '#shared/values'
import type { DesktopContext } from '../context'
import { shouldEnableOnlineServices } from './service'
import shipped from './service-keys.json'

/** Public keys in PEM form, by their identifiers. */
export type TrustedKeys = Readonly<Record<string, string>>

/**
 * The SHA-256 of each key with which the maker's service signs. There is no service yet: who opens one puts its
 * public key into "service-keys.json" and the fingerprint here, and builds with its address.
 */
const PINNED: TrustedKeys = {}

/** The fingerprint of an Ed25519 key; any other key has none. */
export function fingerprint(pem: unknown): string | null {
  try {
    const key = createPublicKey(pem as string)
    if (key.asymmetricKeyType !== 'ed25519') return null
    const bytes = key.export({ type: 'spki', format: 'der' })
    return createHash('sha256').update(bytes).digest('hex')
  } catch {
    return null
  }
}

/** Those keys of a file that the program knows: exchanging the file alone makes nobody the maker. */
export function pinnedContentKeys(configured: unknown, pinned: TrustedKeys = PINNED): TrustedKeys {
  const keys: Record<string, string> = Object.create(null)
  for (const [id, expected] of Object.entries(pinned)) {
    const pem = isRecord(configured) && Object.hasOwn(configured, id) ? configured[id] : undefined
    if (typeof pem === 'string' && fingerprint(pem) === expected) keys[id] = pem
  }
  return Object.freeze(keys)
}

/** The shipped keys, or in a development run with online services those of a service that was made for it. */
export function contentKeys({
  host,
  environment,
}: Pick<DesktopContext, 'host' | 'environment'>): TrustedKeys {
  const file = environment.OMBRIX_SERVICE_KEYS
  if (host.info.packaged || !file || !shouldEnableOnlineServices({ host, environment })) {
    return pinnedContentKeys(shipped)
  }
  const configured: Record<string, unknown> = JSON.parse(readFileSync(file, 'utf8'))
  const own = Object.entries(configured).map(([id, pem]) => [id, fingerprint(pem) ?? ''])
  return pinnedContentKeys(configured, Object.fromEntries(own))
}
