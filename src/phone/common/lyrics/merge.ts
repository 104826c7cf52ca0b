import { normalizeLyrics } from '#shared/lyrics/core'
import type { LyricsDocument } from '#shared/lyrics/records'

/** What a reply says of lyrics. The document is left out when the phone holds it already. */
interface LyricFields {
  readonly lyricsEnabled: boolean
  readonly lyricsRevision: string
  readonly lyrics?: LyricsDocument | null
}

/** The reply with the lyrics that belong to it. */
export function merge<Reply extends LyricFields>(
  previous: Reply | null,
  next: Reply,
  track: keyof Reply,
): Reply & { readonly lyrics: LyricsDocument | null } {
  return { ...next, lyrics: next.lyricsEnabled === true ? lyricsOf(previous, next, track) : null }
}

function lyricsOf<Reply extends LyricFields>(previous: Reply | null, next: Reply, track: keyof Reply) {
  if (next.lyrics !== undefined) return normalizeLyrics(next.lyrics) ?? null
  const isSame = previous?.[track] === next[track] && previous?.lyricsRevision === next.lyricsRevision
  return (isSame && previous?.lyrics) || null
}
