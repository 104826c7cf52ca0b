import type { LyricsDocument } from '#shared/lyrics/records'
import type { MonitorReply, PhoneMonitorSnapshot, RemoteState, StateReply } from '#shared/remote/records'
import { libraryRevision, lyricsRevision, stageAssistantRevision, textCueRevisions } from './revisions'

/** The revisions that a phone holds, by the names of its query. */
type Held = (name: string) => string | null

/**
 * Thirty phones ask for the same: what doesn't depend on them is written once, as the middle of a JSON object. `keyOf`
 * names what is another object whenever the part is another one.
 */
function writtenOnce(keyOf: (state: RemoteState) => object, partOf: (state: RemoteState) => object) {
  const written = new WeakMap<object, string>()
  return (state: RemoteState): string => {
    const key = keyOf(state)
    let text = written.get(key)
    if (text === undefined) {
      text = JSON.stringify(partOf(state)).slice(1, -1)
      written.set(key, text)
    }
    return text
  }
}

/** Cues to the assistants are no business of the remote, and can be long. */
const momentText = writtenOnce(
  (state) => state,
  ({ tracks, categories, projects, textCues, lyrics, stageAssistant, ...moment }) => moment,
)
/** The three of them always come together. */
const listsText = writtenOnce(
  ({ tracks }) => tracks,
  ({ tracks, categories, projects }) => ({ tracks, categories, projects }),
)

type Own = Omit<StateReply, keyof RemoteState> & Pick<StateReply, 'textCues' | 'lyrics'>

/** What a remote page gets, as JSON. */
export function stateReply(
  state: RemoteState,
  held: Held,
  facts: Pick<StateReply, 'available' | 'receivedAt' | 'stateAgeMs'>,
): string {
  const { textCuesRevision } = textCueRevisions(state)
  const lists = libraryRevision(state)
  const isPartial = held('transport') === '1' || held('libraryRevision') === lists
  const own: Own = {
    textCuesRevision,
    libraryRevision: lists,
    ...(held('textRevision') !== textCuesRevision && { textCues: state.textCues }),
    ...lyricsFields(state.playingTrackId, state, held),
    ...facts,
    ...(isPartial && { partial: true }),
  }
  const parts = [
    momentText(state),
    JSON.stringify(own).slice(1, -1),
    ...(isPartial ? [] : [listsText(state)]),
  ]
  return `{${parts.join(',')}}`
}

/** What a stage display gets. */
export function monitorReply(
  state: RemoteState,
  frame: PhoneMonitorSnapshot | null,
  held: Held,
  facts: Pick<MonitorReply, 'available' | 'serverNow' | 'snapshotAgeMs'> & { isFresh: boolean },
): MonitorReply {
  const { isFresh, ...rest } = facts
  return {
    ...assistantFields(state, held, isFresh),
    canSendNotice: state.canSendNotice && isFresh,
    snapshot: frame && withPrograms(state, frame, held),
    ...rest,
  }
}

function withPrograms(state: RemoteState, frame: PhoneMonitorSnapshot, held: Held): MonitorReply['snapshot'] {
  const { lyrics, ...picture } = frame
  const { programs, programsRevision } = textCueRevisions(state)
  return {
    ...picture,
    programProjectId: state.projectId,
    programProjectName: state.projectName,
    programsRevision,
    ...(held('programRevision') !== programsRevision && { programs }),
    ...(state.leftOut?.programs && { programsLeftOut: state.leftOut.programs }),
    ...lyricsFields(frame.trackId, frame, held),
  }
}

function lyricsFields(
  cardId: string,
  { lyricsEnabled, lyrics }: { readonly lyricsEnabled: boolean; readonly lyrics?: LyricsDocument | null },
  held: Held,
): { lyricsRevision: string; lyrics?: LyricsDocument | null } {
  const shown = (lyricsEnabled && lyrics) || null
  const revision = lyricsRevision(cardId, shown)
  const isHeld = revision !== '' && held('lyricsRevision') === revision
  return { lyricsRevision: revision, ...(!isHeld && { lyrics: shown }) }
}

function assistantFields({ stageAssistant }: RemoteState, held: Held, isFresh: boolean) {
  if (!stageAssistant) return { stageAssistantSupported: false, stageAssistantAvailable: false }
  const revision = stageAssistantRevision(stageAssistant)
  return {
    stageAssistantSupported: true,
    stageAssistantAvailable: isFresh,
    stageAssistantRevision: revision,
    ...(held('stageRevision') !== revision && { stageAssistant }),
  }
}
