import type { ComponentType } from 'react'
import type { AudioTrack } from '#shared/show/records'
import { ProTrackEditor } from '../../effects/pitch/track-editor'
import { TrackTimecode } from '../../timecode/card/track-timecode'

/**
 * A section of the inspector that another subject brings. It draws nothing while it is switched off, and rests
 * while no card is selected.
 */
export type CardEditor = ComponentType<{ card: AudioTrack | undefined }>

/** For the primary music card, in the order in which they are drawn. */
export const CARD_EDITORS: { readonly [Place in 'afterFacts' | 'atEnd']: readonly CardEditor[] } = {
  /** Under the card's name, format and length. */
  afterFacts: [TrackTimecode],
  /** Behind levels and channels. */
  atEnd: [ProTrackEditor],
}
