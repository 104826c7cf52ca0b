import { safePlaybackRate } from '#shared/audio/playback-rate'
import type { RemoteLists, RemoteTrack } from '#shared/remote/records'
import { cueLabel } from '#shared/show/cards'
import { compareCategorySlots } from '#shared/show/cells/category-cells'
import { navigationAudioQueue, sortModeOf } from '#shared/show/order/order'
import { isAudioTrack, type Project } from '#shared/show/records'
import { memo } from '../player/core/memo'
import type { Player } from '../player/player'

type Entry = { readonly id: string }

/**
 * Keeps the old record wherever nothing changed that phones see, and the old list when that is so everywhere:
 * checks, levels and waveforms replace cards all the time, and what is the same object isn't sent again.
 */
export function keepSame<Item extends Entry>(
  before: readonly Item[],
  next: readonly Item[],
): readonly Item[] {
  const kept = next.map((item, at) => {
    const old = before[at]
    return old && isSame(old, item) ? old : item
  })
  return kept.length === before.length && kept.every((item, at) => item === before[at]) ? before : kept
}

function isSame<Item extends object>(one: Item, other: Item): boolean {
  const fields = Object.keys(one) as (keyof Item)[]
  return (
    fields.length === Object.keys(other).length &&
    fields.every((field) => Object.is(one[field], other[field]))
  )
}

/** The library as phones list it. The answer stays the same object until something in it changes. */
export function createRemoteLists(player: Player): () => RemoteLists {
  const { env, store, library, ops } = player
  let last: RemoteLists = { projects: [], categories: [], tracks: [] }

  function read(
    projects: readonly Project[],
    active: Project | undefined,
    marked: boolean,
    playingIds: readonly string[],
  ): RemoteLists {
    const playing = new Set(playingIds)
    const next: RemoteLists = {
      projects: keepSame(
        last.projects,
        projects.map(({ id, name, tracks }) => {
          const trackCount = tracks.filter((track) => isAudioTrack(track) && ops.canPlay(track)).length
          return { id, name, trackCount }
        }),
      ),
      categories: keepSame(
        last.categories,
        (active?.categories ?? []).map(({ id, name }) => ({ id, name })),
      ),
      tracks: keepSame(last.tracks, active ? tracksOf(active, (id) => marked && !playing.has(id)) : []),
    }
    const isUnchanged =
      next.projects === last.projects && next.categories === last.categories && next.tracks === last.tracks
    if (!isUnchanged) last = next
    return last
  }

  function tracksOf(show: Project, showsMark: (id: string) => boolean): RemoteTrack[] {
    const places = placesInCategories(show)
    return navigationAudioQueue(show, null)
      .filter(ops.canPlay)
      .map((track) => {
        const categoryOrder = places.get(track.id)
        return {
          id: track.id,
          name: cueLabel(track),
          duration: track.duration,
          rate: safePlaybackRate(track.playbackRate),
          categoryId: track.categoryId,
          ...(categoryOrder !== undefined && { categoryOrder }),
          hasPlayed: track.hasPlayed === true && showsMark(track.id),
        }
      })
  }

  return memo(
    () => [
      store.get().projects,
      library.activeProject(),
      env.preferences.get().playedTrackStyle,
      store.get().playingIds,
    ],
    read,
  )
}

/** Where each card stands among the music of its category, while the operator orders them by hand. */
function placesInCategories(show: Project): ReadonlyMap<string, number> {
  if (sortModeOf(show) !== 'manual') return new Map()
  return new Map(
    show.categories.flatMap(({ id }) =>
      show.tracks
        .filter((track) => isAudioTrack(track) && track.categoryId === id)
        .sort(compareCategorySlots)
        .map((track, at) => [track.id, at] as const),
    ),
  )
}
