import { createHash } from 'node:crypto'
import type { LyricsDocument } from '#shared/lyrics/records'
import type { PhoneStageAssistant, PhoneTextCue, RemoteState } from '#shared/remote/records'
import { digest } from './keys'

/**
 * Phones send back the revisions of what they hold, and it is left out of the next answer. Content is replaced and
 * never changed, so that each is hashed once, however many frames carry it.
 */

const shortHash = (value: unknown): string =>
  createHash('sha256').update(JSON.stringify(value)).digest('hex').slice(0, 24)

interface TextCueRevisions {
  readonly projectId: string
  readonly textCuesRevision: string
  readonly programs: readonly PhoneTextCue[]
  readonly programsRevision: string
}

const ofTextCues = new WeakMap<readonly PhoneTextCue[], TextCueRevisions>()

export function textCueRevisions({
  projectId,
  textCues,
}: Pick<RemoteState, 'projectId' | 'textCues'>): TextCueRevisions {
  const known = ofTextCues.get(textCues)
  if (known?.projectId === projectId) return known
  const programs = textCues.filter(({ kind }) => kind === 'program')
  const revisions = {
    projectId,
    textCuesRevision: shortHash([projectId, textCues]),
    programs,
    programsRevision: shortHash([projectId, programs]),
  }
  ofTextCues.set(textCues, revisions)
  return revisions
}

const ofLists = new WeakMap<RemoteState['tracks'], string>()

/** Names all three lists, which always come together. */
export function libraryRevision({ projectId, tracks, categories, projects }: RemoteState): string {
  const revision = ofLists.get(tracks) ?? shortHash([projectId, tracks, categories, projects])
  ofLists.set(tracks, revision)
  return revision
}

const ofDocuments = new WeakMap<LyricsDocument, string>()

/** Empty when there are none. */
export function lyricsRevision(cardId: string, lyrics: LyricsDocument | null | undefined): string {
  if (!lyrics) return ''
  let document = ofDocuments.get(lyrics)
  if (document === undefined) {
    document = digest(JSON.stringify(lyrics))
    ofDocuments.set(lyrics, document)
  }
  return digest(JSON.stringify([cardId, document]))
}

const ofAssistants = new WeakMap<PhoneStageAssistant, string>()

export function stageAssistantRevision(assistant: PhoneStageAssistant): string {
  let revision = ofAssistants.get(assistant)
  if (revision === undefined) {
    revision = shortHash(assistant)
    ofAssistants.set(assistant, revision)
  }
  return revision
}
