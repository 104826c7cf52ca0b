import { type AudioTrack, isAudioTrack, type Project, type Track } from '#shared/show/records'
import { isSyncable, originalOf, type SyncScope, syncContentIdentity, syncScope } from '#shared/sync/scope'

/** The cards of one version of a show, always with the settings that they have in the present one. */
export function cardsOfVersion(version: SyncScope): (present: SyncScope) => SyncScope {
  const identity = syncContentIdentity(version)
  let last = { present: version, scope: version }
  const withThose = (present: SyncScope): SyncScope => {
    if (syncContentIdentity(present) === identity) return present
    const { project } = present
    const cards = new Map(project.tracks.map((card) => [card.id, card]))
    const tracks = last.scope.project.tracks.map((card) => {
      const now = cards.get(card.id)
      return now && originalOf(now) === originalOf(card) ? now : card
    })
    return syncScope({ ...project, tracks }) ?? last.scope
  }
  return (present) => {
    if (present !== last.present) last = { present, scope: withThose(present) }
    return last.scope
  }
}

/** A show as a host shares it, and how much of its music stays at home. */
export interface SharedShow {
  readonly scope: SyncScope | null
  readonly leftOut: number
}

/** An earlier run has played the file. It is checked again after each start, for which it may wait all evening. */
const wasReady = ({ status, error, mediaId, playbackProfile }: AudioTrack) =>
  status === 'checking' && !error && !!mediaId && !!playbackProfile

/** Music of which nobody knows yet whether it plays. */
export const isUnproven = (track: AudioTrack) =>
  track.status === 'checking' && !track.error && !wasReady(track)

/**
 * Leaves out music that can't be played, or not yet: one damaged file must not keep the others from being followed.
 * A card that was shared once stays so while it keeps its file, whatever is found out about it later.
 */
export class SharedShows {
  readonly #shared = new Map<string, string>()
  /** Cards whose file was gone. One that has changed since is tried again. */
  readonly #lost = new WeakSet<Track>()
  #last: { readonly project: Project; readonly show: SharedShow } | null = null

  of(project: Project | undefined): SharedShow {
    if (!project) return { scope: null, leftOut: 0 }
    if (this.#last?.project === project) return this.#last.show
    const tracks = project.tracks.filter((track) => {
      if (!isAudioTrack(track)) return true
      if (this.#lost.has(track)) return false
      const file = originalOf(track)
      if (isSyncable(track)) this.#shared.set(track.id, file)
      return wasReady(track) || (!!track.mediaId && this.#shared.get(track.id) === file)
    })
    const leftOut = project.tracks.length - tracks.length
    const show = { scope: syncScope(leftOut === 0 ? project : { ...project, tracks }), leftOut }
    this.#last = { project, show }
    return show
  }

  leaveOut(files: readonly string[]): void {
    const lost = new Set<string | undefined>(files)
    for (const track of this.#last?.project.tracks ?? []) {
      if (lost.has(track.mediaId) || lost.has(track.originalMediaId)) this.#lost.add(track)
    }
    this.#last = null
  }
}
