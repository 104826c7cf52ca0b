/**
 * The card that the transport follows after the selection changed. It changes only when the choice is
 * plain: the focused card, or else the only selected card that plays.
 */
export function resolveTransportPlayingId<Current extends string | null | undefined>(
  selectedIds: readonly string[],
  playingIds: readonly string[],
  currentId: Current,
  focusedId?: string | null,
): string | Current {
  const playing = new Set(selectedIds.filter((id) => playingIds.includes(id)))
  if (focusedId) return playing.has(focusedId) ? focusedId : currentId
  const [only] = playing
  return only !== undefined && playing.size === 1 ? only : currentId
}
