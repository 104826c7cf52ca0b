import type { RemoteState } from '#shared/remote/records'
import { lyricsRevision, textCueRevisions } from '../revisions'

/** What the relay understands; it says so at the beginning. */
export interface Abilities {
  readonly monitor: boolean
  readonly noticeActions: boolean
  readonly stageAssistant: boolean
}

/** What one connection has brought over already. */
export interface Delivered {
  readonly tracks?: RemoteState['tracks']
  readonly textCuesRevision?: string
  readonly lyrics?: string
  readonly stageAssistant?: RemoteState['stageAssistant']
}

const lyricsKey = ({ playingTrackId, lyricsEnabled, lyrics }: RemoteState) =>
  JSON.stringify([playingTrackId, lyricsEnabled, lyricsRevision(playingTrackId, lyrics)])

/** The state as the relay needs it: all of it when the library changed, else what moves. */
export function stateFrame(
  state: RemoteState,
  abilities: Abilities,
  delivered: Delivered,
  available: boolean,
): { full: boolean; snapshot: object; delivers: Delivered } {
  const { tracks, categories, projects, textCues, lyrics, stageAssistant, ...moment } = state
  const { textCuesRevision } = textCueRevisions(state)
  const delivers = { tracks, textCuesRevision, lyrics: lyricsKey(state), stageAssistant }
  // The three lists always come together.
  const full = delivered.tracks !== tracks || delivered.textCuesRevision !== textCuesRevision
  const snapshot = {
    ...moment,
    ...(full && { tracks, categories, projects, textCues }),
    ...((full || delivers.lyrics !== delivered.lyrics) && { lyrics }),
    ...(abilities.stageAssistant &&
      (full || stageAssistant !== delivered.stageAssistant) && { stageAssistant }),
    canSendNotice: abilities.noticeActions && state.canSendNotice,
    available,
  }
  return { full, snapshot, delivers }
}
