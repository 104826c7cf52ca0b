import { observable } from '#shared/observable'
import type { Track } from '#shared/show/records'
import { NO_NETWORK } from '#shared/songs/bridge'
import type { SongMode, SongTransferState } from '#shared/songs/records'
import { failureText } from '#shared/text/failure-text'
import type { Player } from '../player/player'
import { addInboxSongs, type SongDestination } from './add-songs'
import { songShareTrack } from './shared-card'

/** At the latest; the page has more urgent things to do when it starts. */
const LOOK_WITHIN_MS = 2500

interface Opening {
  readonly busy: boolean
  /** A source text; empty while nothing is wrong. */
  readonly error: string
}

const QUIET: Opening = { busy: false, error: '' }

interface PanelRequest {
  /** The cards to share. */
  readonly tracks?: readonly Track[]
  /** Shows what has arrived, and lets nobody in. */
  readonly inboxOnly?: boolean
}

/** Songs from phones and to phones, as the operator sees them. */
export function createSongs(player: Player) {
  const { desktop, env, scope, store } = player
  const service = desktop?.ombrixSongTransfer
  const panel = observable<SongMode | null>(null)
  const state = observable<SongTransferState | null>(null)
  const opening = observable(QUIET)
  let request = 0

  function updateSongState(next: SongTransferState): void {
    const held = state.get()
    const isIdle = next.revision === 0 && next.inbox.length === 0 && !next.receive && !next.share
    if (held ? next.revision > held.revision : !isIdle) state.set(next)
  }

  function follow(): void {
    if (!service || store.get().restore !== 'done') return
    stopWaiting()
    scope.add(service.onChange(updateSongState))
    // Songs of an earlier evening may still lie there.
    scope.add(env.idle(() => void service.status().then(updateSongState, () => {}), LOOK_WITHIN_MS))
  }
  const stopWaiting = store.watch(({ restore }) => restore, follow)

  async function ask(mode: SongMode, { tracks = [], inboxOnly = false }: PanelRequest) {
    if (mode === 'share') return service!.share(tracks.map(songShareTrack))
    if (inboxOnly) return service!.status()
    try {
      return await service!.receive()
    } catch (error) {
      if (!failureText(error).endsWith(NO_NETWORK)) throw error
      // An open invitation outlives a network that is gone for a moment.
      const now = await service!.status()
      if (!now.receive) throw error
      return now
    }
  }

  return {
    panel,
    state,
    opening,
    /** A newer call alone decides what the panel says. */
    async openSongPanel(mode: SongMode, wanted: PanelRequest = {}): Promise<void> {
      if (!service || (mode === 'share' && !env.preferences.get().songShareMenuEnabled)) return
      request += 1
      const own = request
      const tell = (now: Opening) => {
        if (own === request) opening.set(now)
      }
      panel.set(mode)
      tell({ busy: true, error: '' })
      try {
        updateSongState(await ask(mode, wanted))
        tell(QUIET)
      } catch (error) {
        tell({ busy: false, error: failureText(error) || '无法开启传歌' })
      }
    },
    /** What phones are doing goes on. */
    closePanel: () => panel.set(null),
    // Their effect comes as a change.
    async stop(mode: SongMode): Promise<void> {
      await service?.stop(mode)
    },
    async remove(ids: readonly string[]): Promise<void> {
      for (const id of ids) await service?.remove(id)
    },
    addInboxSongs: (ids: readonly string[], destination: SongDestination) =>
      addInboxSongs(player, state.get()?.inbox ?? [], ids, destination),
  }
}

export type Songs = ReturnType<typeof createSongs>
