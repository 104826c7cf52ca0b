import { cueLabel } from '#shared/show/cards'
import type { SyncFrameEnvelope, SyncMeta, SyncStateFrame } from '#shared/sync/frames'
import { type SyncScope, syncPlaces } from '#shared/sync/scope'
import { t } from '../../text/i18n'
import type { Session } from '../session'
import { SyncReplica, type SyncTransportRecord } from './replica'

/** Plays and shows here what the frames of the host say. */
export interface FollowedPlayback {
  receive(frame: SyncStateFrame, scope: SyncScope, envelope: SyncFrameEnvelope, ageMs: number): void
  /** The same music with other settings: the next frame counts only when it says everything. */
  takeSettings(scope: SyncScope): void
  /** The host is silent. What was acted on is no new start when it speaks again. */
  wait(): void
  /** The same while it has another show open; then it says everything anew. */
  pause(): void
  /** Cards go on as they are. */
  end(): void
}

export function followPlayback({ player, joined, stop }: Session): FollowedPlayback {
  const { env, library, following, ops } = player
  let replica: SyncReplica | null = null
  /** What the last replica has acted on. */
  let transport: readonly SyncTransportRecord[] = []
  /** Selection and switches of the host are known. */
  let isShown = false
  /** What the host plays and this computer can't. */
  let missed: readonly string[] = []

  function replicaOf(scope: SyncScope): SyncReplica {
    if (replica) replica.updateScope(scope)
    else {
      replica = new SyncReplica(scope, { decks: following.decks, now: env.now, failed: stop })
      replica.adoptTransportState(transport)
      transport = []
    }
    return replica
  }

  function show(meta: SyncMeta, scope: SyncScope, envelope: SyncFrameEnvelope): void {
    const idOf = (place: number | null) => (place === null ? null : scope.tracks[place]!.id)
    const categoryOf = (place: number | null) => (place === null ? null : scope.categories[place]!)
    const { selectionRanges, selections } = meta
    const selected = selectionRanges
      ? selectionRanges.flatMap(([first, last]) => scope.tracks.slice(first, last + 1))
      : selections.map((place) => scope.tracks[place]!)
    following.showAsHost({
      projectId: scope.projectId,
      primaryId: idOf(meta.primary),
      selectedId: idOf(meta.selected),
      selectedIds: selected.map(({ id }) => id),
      categoryId: categoryOf(meta.category),
      volume: meta.volume,
      sequential: meta.sequential,
      sequentialCategoryId: categoryOf(meta.sequentialCategory),
    })
    for (const subject of joined) subject.show?.(meta, scope, envelope)
  }

  function tellMissed(starts: readonly string[]): void {
    const before = missed
    missed = starts.filter((id) => library.track(id)?.status === 'error')
    for (const id of missed) {
      if (before.includes(id)) continue
      const track = library.track(id)!
      ops.notify(t('“{0}”在本机没有声音：{1}', [cueLabel(track), t(track.error || '素材检查失败')]), 'error')
    }
  }

  function wait(): void {
    if (replica) transport = replica.transportState()
    replica?.release()
    replica = null
  }

  return {
    receive(frame, scope, envelope, ageMs) {
      const { runs, meta } = frame
      if (!meta && !isShown) return
      const cardOf = (place: number) => scope.tracks[place]!.id
      const starts = runs.filter(({ playing, stop }) => playing && !stop).map(({ index }) => cardOf(index))
      const unchecked = starts.filter(ops.isRestoredResourcePending)
      if (unchecked.length > 0) void ops.prepareRestoredTracks(unchecked)
      if (!isShown) following.endUnheard(scope.projectId, starts)
      isShown = true
      if (!following.admit(starts, syncPlaces(scope))) return
      const loops = runs.flatMap(({ index, loop }) =>
        loop === undefined ? [] : [[cardOf(index), loop] as const],
      )
      following.apply(() => {
        following.loopsOfHost(new Map(loops))
        if (meta) show(meta, scope, envelope)
        replicaOf(scope).apply(frame, ageMs)
      })
      tellMissed(starts)
    },

    takeSettings(scope) {
      replica?.updateScope(scope)
      isShown = false
    },

    wait,

    pause() {
      wait()
      isShown = false
    },

    end() {
      wait()
      transport = []
      isShown = false
    },
  }
}
