import type { AudioTrack } from '#shared/show/records'
import { song } from '#shared/testing/cards'

/** A music card of 10 s that is ready to play; its file lies under its identifier. */
export function testCard(id: string, patch: Partial<AudioTrack> = {}): AudioTrack & { src: string } {
  const src = patch.src ?? `/media/${id}`
  return { ...song(id, { duration: 10, solo: false, ...patch }), src }
}
