import { applyLyricBindings, type LyricBindingChange } from '#shared/lyrics/bindings'
import { normalizeLyrics } from '#shared/lyrics/document'
import { type Observable, observable } from '#shared/observable'
import type { Player } from '../player/player'
import { createLyricsLibrary, type LyricsLibrary } from './library'

/** Whether boards and phones show lyrics. */
export interface LyricsSwitch {
  readonly enabled: boolean
  /** The computer whose show this one follows has the say. */
  readonly following: boolean
}

/** What a followed computer says about its own switch; nothing until it has read it. */
export interface FollowedHost {
  readonly lyricsEnabled?: boolean | undefined
}

export interface Lyrics {
  readonly library: LyricsLibrary
  readonly displaySwitch: Observable<LyricsSwitch>
  /** The effective switch: everything that shows lyrics asks here. */
  lyricsEnabled(): boolean
  /** Called with null when the following ends. */
  followHost(host: FollowedHost | null): void
  /** Gives cards their lyrics or takes them off; false when the shows must not be edited now. */
  onBindings(changes: readonly LyricBindingChange[]): boolean
}

export function createLyrics(player: Player): Lyrics {
  const { store, guards, ops, scope } = player
  const library = createLyricsLibrary(player)
  const displaySwitch = observable<LyricsSwitch>({ enabled: false, following: false })
  let host: FollowedHost | null = null

  function decide(): void {
    const before = displaySwitch.get()
    const enabled = host?.lyricsEnabled ?? library.state.get().catalog.enabled
    const following = host !== null
    if (enabled !== before.enabled || following !== before.following)
      displaySwitch.set({ enabled, following })
  }
  scope.add(library.state.subscribe(decide))

  return {
    library,
    displaySwitch,
    lyricsEnabled: () => displaySwitch.get().enabled,
    followHost(next) {
      host = next
      decide()
    },
    onBindings(changes) {
      if (guards.edits()) return false
      const { projects } = store.get()
      const next = applyLyricBindings(
        projects,
        changes.map((change) => ({ ...change, lyrics: normalizeLyrics(change.lyrics) })),
      )
      store.batch(() => {
        for (const [at, project] of projects.entries()) ops.replaceProject(project, next[at]!)
      })
      return true
    },
  }
}
