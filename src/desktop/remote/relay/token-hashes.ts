import { isNoticeAction, isStageAssistantAction } from '#shared/remote/actions'
import { sameSecret } from '../../lan/same-secret'
import type { Power } from '../commands'
import { digest } from '../keys'
import type { Abilities } from './state-frames'

type TokenOf = (power: Power) => string

/** All that the relay learns of our tokens. */
export const tokenHashes = (token: TokenOf) => ({
  tokenHash: digest(token('control')),
  monitorTokenHash: digest(token('monitor')),
})

/** What a phone may do that came to the relay with this token. */
export function powerOf(token: TokenOf, hash: unknown, action: unknown, abilities: Abilities): Power | null {
  const { tokenHash, monitorTokenHash } = tokenHashes(token)
  if (sameSecret(hash, tokenHash)) return 'control'
  const isAllowed =
    (abilities.noticeActions && isNoticeAction(action)) ||
    (abilities.stageAssistant && isStageAssistantAction(action))
  return isAllowed && sameSecret(hash, monitorTokenHash) ? 'monitor' : null
}
