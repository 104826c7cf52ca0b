import { memo } from 'react'
import { type Category, isAudioTrack, isNoteTrack, type Track } from '#shared/show/records'
import { useUiPreferences } from '../../preferences/store'
import './inspector.css'
import { MusicCard } from './music-card'
import { TextCard } from './text-card'

/** What the inspector shows: the primary card, and the cards that are selected with it. */
export interface Inspected {
  readonly card: Track | undefined
  readonly cards: readonly Track[]
  readonly category: Category | undefined
  readonly locked: boolean
  /** The card stays here while others are selected. */
  readonly pinned: boolean
}

/** Shows the selected cards and changes them; the primary card decides which face it has. */
export const Inspector = memo(function Inspector({ card, ...inspected }: Inspected) {
  useUiPreferences()
  if (card && isNoteTrack(card)) return <TextCard key={card.id} {...inspected} card={card} />
  return <MusicCard {...inspected} card={card && isAudioTrack(card) ? card : undefined} />
})
