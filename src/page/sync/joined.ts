import type { Phrase } from '#shared/editing/quick-phrases'
import { isProgramTrack } from '#shared/show/records'
import type { SyncMeta } from '#shared/sync/frames'
import { type SyncArrival, SyncNoticeReplica } from '#shared/sync/notices'
import { type SyncScope, syncPlaces } from '#shared/sync/scope'
import { setCueQuickPhrasesFollowing, setCueQuickPhrasesOverlay } from '../editing/phrases/store'
import type { EditingState } from '../editing/state'
import type { OutputEffects } from '../effects/output-fx'
import type { Lyrics } from '../lyrics/lyrics'
import type { Player } from '../player/player'
import type { Stage } from '../stage/stage'

export interface SyncSubjects {
  readonly effects: OutputEffects
  readonly lyrics: Lyrics
  readonly stage: Pick<Stage, 'notice'>
  readonly editing: Pick<EditingState, 'programme'>
}

/** What belongs to another subject and goes along with the host. */
interface Joined {
  /** What a host says of it. */
  read?(scope: SyncScope): Partial<SyncMeta>
  /** What a follower makes of that. */
  show?(meta: SyncMeta, scope: SyncScope, arrival: SyncArrival): void
  /** Settings that come with the show. */
  takePhrases?(phrases: readonly Phrase[] | null): void
  /** The host speaks anew, as after a break. */
  again?(): void
  enter?(): void
  leave?(): void
}

export function joinedSubjects(
  { env, store, soundRules, following }: Player,
  { effects, lyrics, stage, editing }: SyncSubjects,
): readonly Joined[] {
  const notices = new SyncNoticeReplica(stage.notice.apply)
  /** The programme that the host had open last: a follower may close it for himself. */
  let programme: string | null = null
  return [
    {
      read: () => ({ outputFx: effects.outputFx.get() }),
      show({ outputFx }) {
        if (outputFx && JSON.stringify(outputFx) !== JSON.stringify(effects.outputFx.get())) {
          effects.changeOutputFx(() => outputFx)
        }
      },
    },
    {
      read: () => (lyrics.library.state.get().loaded ? { lyricsEnabled: lyrics.lyricsEnabled() } : {}),
      show: ({ lyricsEnabled }) => lyrics.followHost({ lyricsEnabled }),
      leave: () => lyrics.followHost(null),
    },
    {
      read: () => ({
        ducked: store.get().duckActive,
        duckPercent: env.preferences.get().duckingPercent,
        duckingEnabled: env.preferences.get().duckingEnabled,
        loudnessEnabled: soundRules.get().loudnessEnabled,
      }),
      show: ({ ducked, duckPercent: duckingPercent, duckingEnabled, loudnessEnabled }) =>
        // An older host says nothing of its loudness: it is on there.
        following.hearHost({
          ducked,
          duckingPercent,
          duckingEnabled,
          loudnessEnabled: loudnessEnabled ?? true,
        }),
    },
    {
      read: () => ({ notice: stage.notice.get() }),
      show: ({ notice }, _scope, arrival) => notices.receive(notice, arrival),
      again: () => notices.release(),
    },
    {
      read: (scope) => ({ program: syncPlaces(scope).get(editing.programme.get()?.id ?? '') ?? null }),
      show({ program }, { tracks }) {
        const card = program === null ? undefined : tracks[program]
        const id = card && isProgramTrack(card) ? card.id : null
        if (id === programme) return
        programme = id
        editing.programme.set(id ? { id, detached: false } : null)
      },
      leave: () => {
        programme = null
      },
    },
    {
      enter: () => setCueQuickPhrasesFollowing(true),
      takePhrases: setCueQuickPhrasesOverlay,
      leave: () => setCueQuickPhrasesFollowing(false),
    },
  ]
}
