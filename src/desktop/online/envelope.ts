import { verify } from 'node:crypto'
import { isRecord } from '#shared/values'
import type { TrustedKeys } from './keys'

/** How everything that the maker publishes arrives, and how it is kept. */
export interface SignedEnvelope {
  readonly keyId: string
  /** Base64 of a JSON text. */
  readonly payload: string
  /** Base64 of the Ed25519 signature over the payload's bytes. */
  readonly signature: string
}

interface EnvelopeReader {
  /** Of the payload, in characters. */
  maxLength: number
  invalid: string
  badSignature: string
}

const MAX_SIGNATURE = 200

/** The payload of an envelope. Nothing of it is parsed before its signature has held. */
export function openEnvelope(envelope: unknown, keys: TrustedKeys, reader: EnvelopeReader): unknown {
  const { keyId, payload, signature } = isRecord(envelope) ? envelope : {}
  const usable =
    typeof payload === 'string' &&
    payload.length <= reader.maxLength &&
    typeof signature === 'string' &&
    signature.length <= MAX_SIGNATURE &&
    typeof keyId === 'string' &&
    Object.hasOwn(keys, keyId)
  if (!usable) throw new Error(reader.invalid)
  const bytes = Buffer.from(payload, 'base64')
  if (!verify(null, bytes, keys[keyId]!, Buffer.from(signature, 'base64'))) {
    throw new Error(reader.badSignature)
  }
  return JSON.parse(bytes.toString('utf8'))
}
