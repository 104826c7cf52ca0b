import { EDITOR } from './editor'
import type { Hands } from './hand'
import { MACHINES } from './machines'
import { OPERATOR } from './operator'
import { PHONE } from './phone'
import { PLANS } from './plans'
import { TOGETHER } from './together'

/** Who acts in front of each computer, one as often as the other. */
export const HANDS: Readonly<Record<'host' | 'follower', readonly Hands[]>> = {
  host: [OPERATOR, PHONE, { ...EDITOR, ...PLANS }, MACHINES],
  follower: [OPERATOR, PHONE, { ...EDITOR, ...PLANS }, TOGETHER],
}
