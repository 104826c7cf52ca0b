import type { ComponentType } from 'react'
import type { AudioTrack } from '#shared/show/records'

/** A section of the inspector that another subject brings; it draws nothing while it is switched off. */
export type CardEditor = ComponentType<{ card: AudioTrack }>

/** For the primary music card, in the order in which they are drawn. */
export const CARD_EDITORS: { readonly [Place in 'afterFacts' | 'atEnd']: readonly CardEditor[] } = {
  /** Under the card's name, format and length. */
  afterFacts: [],
  /** Behind levels and channels. */
  atEnd: [],
}
