import { createHmac } from 'node:crypto'
import { isHex32 } from '#shared/sync/projects'
import { isRecord } from '#shared/values'
import { sameSecret } from '../../lan/same-secret'
import { OLDER_PROOF } from '../wire/labels'

/** Hosts of the older generation show such a code. They are only recognised, so that somebody updates them. */
export const isOlderCode = (code: string): boolean => /^[A-F0-9]{20}$/.test(code)

const sign = (code: string, text: string) => createHmac('sha256', code).update(text).digest('hex')

/** The answer to an older host's first message, and how its later ones are read. */
export function answerOlderHost(first: string, code: string, fingerprint: string, name: string) {
  const challenge: unknown = JSON.parse(first)
  if (!isRecord(challenge) || challenge.type !== 'challenge' || !isHex32(challenge.nonce)) {
    throw new Error('Legacy challenge')
  }
  const { nonce } = challenge
  const proof = sign(code, `${OLDER_PROOF}${nonce}:${fingerprint}`)
  let received = 0
  return {
    answer: JSON.stringify({ type: 'pair', fingerprint, name, proof }),
    read(text: string): Record<string, unknown> {
      const frame: unknown = JSON.parse(text)
      const { seq, body, mac } = isRecord(frame) ? frame : {}
      const isNew = Number.isSafeInteger(seq) && Number(seq) > received
      const isSigned = typeof body === 'string' && sameSecret(mac, sign(code, `${nonce}:host:${seq}:${body}`))
      if (!isNew || !isSigned) throw new Error('signature')
      received = seq as number
      const message: unknown = JSON.parse(body)
      if (!isRecord(message)) throw new Error('signature')
      return message
    },
  }
}
