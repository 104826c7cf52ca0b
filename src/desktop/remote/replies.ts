import type { LyricsDocument } from '#shared/lyrics/records'
import type {
  MonitorReply,
  PhoneMonitorSnapshot,
  RemoteLists,
  RemoteState,
  StateReply,
} from '#shared/remote/records'
import { lyricsRevision, stageAssistantRevision, textCueRevisions } from './revisions'

/** The revisions that a phone holds, by the names of its query. */
type Held = (name: string) => string | null

const ofLists = new WeakMap<RemoteLists['tracks'], string>()

/** The three lists as the rest of a JSON object. Thirty phones ask for them; they are written once for each change. */
function listsText({ tracks, categories, projects }: RemoteLists): string {
  let text = ofLists.get(tracks)
  if (text === undefined) {
    text = JSON.stringify({ tracks, categories, projects }).slice(1)
    ofLists.set(tracks, text)
  }
  return text
}

/** What a remote page gets, as JSON. */
export function stateReply(
  state: RemoteState,
  held: Held,
  facts: Pick<StateReply, 'available' | 'receivedAt' | 'stateAgeMs'>,
): string {
  const { tracks, categories, projects, textCues, lyrics, ...moment } = state
  const { textCuesRevision } = textCueRevisions(state)
  const reply: StateReply = {
    ...moment,
    textCuesRevision,
    ...(held('textRevision') !== textCuesRevision && { textCues }),
    ...lyricsFields(state.playingTrackId, state, held),
    ...facts,
  }
  if (held('transport') === '1') return JSON.stringify({ ...reply, partial: true })
  return `${JSON.stringify(reply).slice(0, -1)},${listsText(state)}`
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
