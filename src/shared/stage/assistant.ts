import { allGridTracks } from '../show/cells/all-music-cells'
import type { NoteTrack, Project, ShowView } from '../show/records'
import { cutText } from '../text/cut'
import type { RemoteTextCue } from './text-cues'

const MAX_DELIVERED_CUES = 16
export const MAX_ACKNOWLEDGEMENTS = 64
const MAX_CUE_TEXT = 20_000
const MAX_DELIVERY_JSON = 60_000
const MAX_NAME = 32

/** What the people behind the stage were sent last. */
export interface StageAssistantDelivery {
  readonly deliveryId: string
  /** Milliseconds since the epoch. */
  readonly sentAt: number
  readonly cue: RemoteTextCue
  /** All of them, `cue` first, as they were when they were sent. */
  readonly cues: readonly RemoteTextCue[]
}

export interface StageAssistantAcknowledgement {
  readonly clientId: string
  readonly name: string
  readonly receivedAt: number
}

export interface StageAssistantState {
  readonly cue: StageAssistantDelivery | null
  /** In the order of arrival, one for each phone. */
  readonly acknowledgements: readonly StageAssistantAcknowledgement[]
}

export const NO_DELIVERY: StageAssistantState = Object.freeze({
  cue: null,
  acknowledgements: Object.freeze([]),
})

/** The notes of these that say something; fails with words when there is none, or too much for one delivery. */
export function cuesToDeliver(cues: readonly RemoteTextCue[]): RemoteTextCue[] {
  const kept = cues.filter(({ kind, text }) => kind === 'note' && text.trim() !== '')
  if (kept.length === 0) throw new Error('提示卡还没有内容，请填写后发送')
  const tooMuch =
    kept.length > MAX_DELIVERED_CUES ||
    kept.some(({ text }) => text.length > MAX_CUE_TEXT) ||
    JSON.stringify(kept).length > MAX_DELIVERY_JSON
  if (tooMuch) throw new Error('本次提示内容较多，请分开发送')
  return kept
}

export function isAssistantId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,96}$/.test(value)
}

/** A name from a phone without what can't be printed; empty when nothing is left. */
export function cleanAssistantName(value: unknown): string {
  if (typeof value !== 'string') return ''
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is taken out
  return cutText(value.replace(/[\u0000-\u001f\u007f]/g, '').trim(), MAX_NAME)
}

/** The name under which somebody confirms, trimmed; null for what is no name. */
export function assistantName(value: unknown): string | null {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: a name has none of them
  if (typeof value !== 'string' || value.length > MAX_NAME || /[\u0000-\u001f]/.test(value)) return null
  return value.trim() || null
}

/**
 * The notes that are sent when a music card starts: those behind it that are marked for it, up to the next music.
 * Their order is the manual one of the view from which the card was started (null: all music), whatever is
 * searched, selected or sorted on the screen.
 */
export function stageAssistantNotesAfter(
  show: Project,
  playingId: string,
  startedFrom?: ShowView,
): NoteTrack[] {
  const music = show.tracks.find(({ id }) => id === playingId)
  if (!music || music.kind === 'note' || music.kind === 'program') return []
  const view = startedFrom === undefined ? music.categoryId : startedFrom
  if (view !== null && view !== music.categoryId) return []
  const order =
    view === null
      ? allGridTracks(show.tracks)
      : show.tracks
          .filter(({ categoryId }) => categoryId === view)
          .sort((a, b) => (a.slot ?? 0) - (b.slot ?? 0))
  const behind = order.slice(order.findIndex(({ id }) => id === playingId) + 1)
  const nextMusic = behind.findIndex(({ kind }) => kind !== 'note' && kind !== 'program')
  return behind
    .slice(0, nextMusic < 0 ? undefined : nextMusic)
    .filter((card): card is NoteTrack => card.kind === 'note')
    .filter(({ stageAssistantAutoSend, noteText }) => stageAssistantAutoSend === true && !!noteText?.trim())
}
