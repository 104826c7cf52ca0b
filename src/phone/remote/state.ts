import type { LyricsDocument } from '#shared/lyrics/records'
import type { RemoteLists, StateReply } from '#shared/remote/records'
import { merge as mergeLyrics } from '../common/lyrics/lyrics-view'

/** The newest reply, with everything that replies leave out because the phone holds it. */
export type HeldState = Omit<StateReply, 'partial' | 'lyrics' | 'textCues' | keyof RemoteLists> &
  RemoteLists & {
    readonly textCues: NonNullable<StateReply['textCues']>
    readonly lyrics: LyricsDocument | null
  }

/** What tells one show from another; older computers name no identifier. */
export const showKey = (state: Pick<StateReply, 'projectId' | 'projectName'> | null): string =>
  state?.projectId || state?.projectName || ''

/**
 * Nothing of a show outlives it: what the reply doesn't bring of the new one is empty until the next reply. The
 * lyrics are those of the playing card, which goes on.
 */
export function mergeReply(previous: HeldState | null, { partial: _, ...reply }: StateReply): HeldState {
  const before = showKey(previous) === showKey(reply) ? previous : null
  return mergeLyrics<Omit<HeldState, 'lyrics'> & Pick<StateReply, 'lyrics'>>(
    previous,
    {
      ...reply,
      // It names the lists that are held, not those that were left out.
      libraryRevision: reply.tracks ? reply.libraryRevision : (before?.libraryRevision ?? ''),
      tracks: reply.tracks ?? before?.tracks ?? [],
      categories: reply.categories ?? before?.categories ?? [],
      projects: reply.projects ?? previous?.projects ?? [],
      textCues: reply.textCues ?? before?.textCues ?? [],
    },
    'playingTrackId',
  )
}
