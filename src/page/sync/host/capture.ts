import { safePlaybackRate } from '#shared/audio/playback-rate'
import { cueStart } from '#shared/show/cue-range'
import { MAX_STOP_FADE, type SyncMeta, type SyncRun, type SyncStateFrame } from '#shared/sync/frames'
import { type SyncScope, syncPlaces } from '#shared/sync/scope'
import { clamp } from '#shared/values'
import type { DeckFacts } from '../../player/core/ops'
import type { Player } from '../../player/player'

/** So many places and more may be shorter as rows. */
const MANY_SELECTED = 4096

type View = Pick<SyncMeta, 'selections' | 'selectionRanges'>

function compress(selections: readonly number[]): View {
  if (selections.length <= MANY_SELECTED) return { selections }
  const selectionRanges: [number, number][] = []
  for (const place of [...new Set(selections)].sort((a, b) => a - b)) {
    const last = selectionRanges.at(-1)
    if (last && last[1] === place - 1) last[1] = place
    else selectionRanges.push([place, place])
  }
  const isShorter = JSON.stringify(selectionRanges).length < JSON.stringify(selections).length
  return isShorter ? { selections: [], selectionRanges } : { selections }
}

/** What this computer plays and shows at this moment, in the places of the show. */
export function captureSyncFrame(
  scope: SyncScope,
  { store, ops }: Player,
  joined: readonly { read?(scope: SyncScope): Partial<SyncMeta> }[],
  /** Cards that somebody has moved: until they sound at their new place, followers wait there, too. */
  moved: Set<string> = new Set(),
): Pick<SyncStateFrame, 'runs'> & { readonly meta: SyncMeta } {
  const { selection, playingId, activeCategoryId, volume } = store.get()
  const places = syncPlaces(scope)
  const placeOf = (id: string | null) => places.get(id ?? '') ?? null
  const categoryAt = (id: string | null | undefined) => {
    const at = scope.categories.indexOf(id ?? '')
    return at < 0 ? null : at
  }

  const runOf = (deck: DeckFacts): SyncRun | null => {
    const index = placeOf(deck.id)
    const isHeard = deck.phase !== 'silent' || deck.id === playingId
    if (index === null || deck.bus === 'monitor' || !isHeard) return null
    if (!deck.seeking) moved.delete(deck.id)
    const card = ops.scheduledTrack(scope.tracks[index]!)
    const { stop } = deck
    return {
      index,
      serial: deck.generation,
      position: clamp(deck.position, 0, card.duration),
      playing: deck.phase === 'sounding' && !moved.has(deck.id),
      rate: safePlaybackRate(card.playbackRate),
      loop: card.loop,
      fadeInUntil: deck.fadeInUntil,
      ...(stop && { stop: { mode: stop.mode, remaining: Math.min(stop.remaining, MAX_STOP_FADE) } }),
    }
  }
  const runs = ops.readDecks().flatMap((deck) => runOf(deck) ?? [])
  const primary = placeOf(playingId)
  if (primary !== null && !runs.some(({ index }) => index === primary)) {
    const card = scope.tracks[primary]!
    const position = ops.readPlaybackSession(playingId)?.position ?? cueStart(card)
    runs.push({
      index: primary,
      serial: 0,
      position,
      playing: false,
      rate: safePlaybackRate(card.playbackRate),
    })
  }

  const { sequential, sequentialCategoryId } = scope.project
  const own = {
    primary,
    selected: placeOf(selection.primaryId),
    ...compress(selection.ids.flatMap((id) => placeOf(id) ?? [])),
    category: categoryAt(activeCategoryId),
    volume,
    sequential: sequential === true,
    sequentialCategory: categoryAt(sequentialCategoryId),
  }
  return { runs, meta: Object.assign(own, ...joined.map((subject) => subject.read?.(scope))) }
}
