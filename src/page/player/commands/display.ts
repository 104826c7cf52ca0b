import { cueLabel } from '#shared/show/cards'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import { categorySequence } from '#shared/show/order/sequences'
import { isAudioTrack, type Project } from '#shared/show/records'
import { audioDeckInUse } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import { memo } from '../core/memo'
import { type StandbyPlaybackStatus, standbyPlaybackStatuses } from '../order/standby-status'

/** A marker of another card that starts this one. */
export interface MarkerLinkSource {
  readonly sourceId: string
  readonly sourceTitle: string
  readonly time: number
}

export interface NextCard {
  /** The card's own name; empty without a card. */
  readonly title: string
  /** A source text that is said in place of a name. */
  readonly reason: string
  readonly state: 'ready' | 'unready' | 'end' | 'empty'
  /** Waiting won't help: its file can't be played. */
  readonly broken: boolean
  /** "Next" and "previous" have somewhere to go. */
  readonly canNavigate: boolean
}

/** A card that a marker may start. */
export interface MarkerLinkTarget {
  readonly id: string
  readonly title: string
}

/** What people around the stage read as the next card. */
export interface ComingCard {
  readonly title: string
  /** Nothing follows the card that plays. */
  readonly stops: boolean
}

/** Values that only views want. Answers stay the same objects while nothing in them changed. */
export interface PlayerDisplay {
  nextCard(): NextCard
  /** What follows the leading card of the main output, by itself or by the next command. */
  comingCard(): ComingCard
  /** The transport card's points, in percent of its length. */
  cueRange(): { readonly start: number; readonly end: number }
  /** Where the transport card would start while nothing sounds; none once it is playing or paused. */
  stoppedPosition(): number | null
  standbyStatuses(): readonly StandbyPlaybackStatus[]
  /** Cards that sound on another bus than they should: the change counts from their next start. */
  monitorPendingIds(): readonly string[]
  markerLinkSources(): ReadonlyMap<string, readonly MarkerLinkSource[]>
  /** The cards that a marker of the transport's card may start: the other music of its show. */
  markerLinkTargets(): readonly MarkerLinkTarget[]
  /** How many cards the open view's sequence is restricted to; 0 means all. */
  sequenceSubsetSize(): number
}

const LED: NextCard = {
  title: '',
  reason: '由同步主机控制',
  state: 'empty',
  broken: false,
  canNavigate: false,
}

/** Keeps the earlier answer when the new one says the same. */
function unchanged<Value>(read: () => Value): () => Value {
  let last: { text: string; value: Value } | null = null
  return () => {
    const value = read()
    const text = JSON.stringify(value)
    if (last?.text !== text) last = { text, value }
    return last.value
  }
}

export function createDisplay(core: PlayerCore): PlayerDisplay {
  const { env, store, memory, library, engine, seeks, derived, ops } = core
  const state = store.get

  function markerSources(projects: readonly Project[]): Map<string, MarkerLinkSource[]> {
    const sources = new Map<string, MarkerLinkSource[]>()
    for (const { tracks } of projects) {
      const linked = tracks.filter((track) => isAudioTrack(track) && track.waveformMarkerLinks?.length)
      if (linked.length === 0) continue
      const music = new Set(tracks.filter(isAudioTrack).map((track) => track.id))
      for (const track of linked) {
        for (const { time, targetId } of track.waveformMarkerLinks ?? []) {
          if (!music.has(targetId) || targetId === track.id) continue
          const source = { sourceId: track.id, sourceTitle: cueLabel(track), time }
          sources.set(targetId, [...(sources.get(targetId) ?? []), source])
        }
      }
    }
    return sources
  }

  return {
    nextCard: unchanged(() => {
      if (core.following.on.get()) return LED
      const { track, scope, reason, state } = ops.navigationDecision(1)
      return {
        title: track ? cueLabel(track) : '',
        reason: !track && reason ? '请重新设定播放起点' : '',
        state,
        broken: track?.status === 'error',
        canNavigate: scope !== undefined || derived.visible().some(isAudioTrack),
      }
    }),

    comingCard: unchanged(() => {
      const { playingId, stopAfterPlayingIds } = state()
      if (playingId === null) return { title: '', stops: false }
      if (stopAfterPlayingIds.includes(playingId)) return { title: '', stops: true }
      const after = ops.cardAfterEnd(playingId)
      const next = after === undefined ? ops.navigationDecision(1, 'main').track : after
      return { title: next ? cueLabel(next) : '', stops: false }
    }),

    cueRange: unchanged(() => {
      const { track } = derived.transport()
      if (!track || !(track.duration > 0)) return { start: 0, end: 100 }
      const percent = (seconds: number) => (seconds / track.duration) * 100
      return { start: percent(cueStart(track)), end: percent(cueEnd(track)) }
    }),

    stoppedPosition() {
      const { track, stoppedPreview, bus } = derived.transport()
      return stoppedPreview && track ? (seeks.get(track, bus) ?? cueStart(track)) : null
    },

    standbyStatuses: unchanged(() => {
      if (!env.preferences.get().standbyStatusEnabled) return []
      const { projects, playingIds, playingId, monitorPrimaryId } = state()
      return standbyPlaybackStatuses(projects, memory.playbackLists, engine.decks, playingIds, [
        playingId,
        monitorPrimaryId,
      ])
    }),

    monitorPendingIds: unchanged(() =>
      [...engine.decks].flatMap(([id, deck]) => {
        const track = library.track(id)
        return track && audioDeckInUse(deck) && ops.desiredOutputBus(track) !== deck.outputBus ? [id] : []
      }),
    ),

    markerLinkSources: memo(() => [state().projects], markerSources),

    markerLinkTargets: memo(
      () => {
        const { track } = derived.transport()
        return [track?.id, library.projectOf(track?.id)?.tracks]
      },
      (id, tracks = []) =>
        tracks
          .filter((track) => isAudioTrack(track) && track.id !== id)
          .map((track) => ({ id: track.id, title: cueLabel(track) })),
    ),

    sequenceSubsetSize: () =>
      categorySequence(library.activeProject(), state().activeCategoryId)?.trackIds?.length ?? 0,
  }
}
