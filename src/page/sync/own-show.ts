import { isAudioTrack } from '#shared/show/records'
import type { SyncStart } from '#shared/sync/records'
import { type SyncScope, syncScope } from '#shared/sync/scope'
import type { Player } from '../player/player'
import { isUnproven, type SharedShow, SharedShows } from './shared-show'

const NOT_READY = '请先选择演出，并等待全部音乐检查完成。'
const WORKING = '请等待音频检查、导入导出完成后再开启同步。'
const OTHER_SHOW = '请先停止其他演出的音乐，再匹配当前演出。'

/** Takes the place of the open show where there is none: the host's comes as a mirror. */
export const WITHOUT_SHOW = { id: 'sync-mirror-pending', name: '待接收演出', categories: [], tracks: [] }

export interface Readiness {
  /** It can be shared with others. */
  readonly ready: boolean
  readonly tracks: number
  /** Music that stays out of it. */
  readonly leftOut: number
}

/** The show that is open on this computer, as far as others are concerned. */
export class OwnShow {
  readonly #player: Player
  #shows = new SharedShows()

  constructor(player: Player) {
    this.#player = player
  }

  get shared(): SharedShow {
    return this.#shows.of(this.#player.library.activeProject())
  }

  leaveOut(files: readonly string[]): void {
    this.#shows.leaveOut(files)
  }

  /**
   * A host waits for checks that run: what comes out of them decides what is shared. While music plays, and under the
   * show lock, they rest; what is unproven then joins later.
   */
  get readiness(): Readiness {
    const { library, store } = this.#player
    const music = (library.activeProject()?.tracks ?? []).filter(isAudioTrack)
    const { playingIds, showLocked } = store.get()
    const isChecking = playingIds.length === 0 && !showLocked && music.some(isUnproven)
    const { scope, leftOut } = this.shared
    return { ready: scope !== null && !isChecking && leftOut < music.length, tracks: music.length, leftOut }
  }

  /** What a session begins with; fails with words for the operator when it can't. */
  begin(role: SyncStart['role']): SyncScope {
    // What was shared in an earlier session may stay out of this one.
    this.#shows = new SharedShows()
    const scope = this.#scopeFor(role)
    const refusal = scope ? this.#refusal() : NOT_READY
    if (!scope || refusal) throw new Error(refusal ?? NOT_READY)
    return scope
  }

  #scopeFor(role: SyncStart['role']): SyncScope | null {
    if (role === 'host') return this.readiness.ready ? this.shared.scope : null
    // Music that is still checked on a follower plays as soon as it can.
    return syncScope(this.#player.library.activeProject()) ?? syncScope(WITHOUT_SHOW)
  }

  #refusal(): string | null {
    const { store, guards, library, ops } = this.#player
    if (store.get().restore !== 'done' || guards.busy()) return WORKING
    const refused = guards.lead()
    if (refused) return refused.message ?? WORKING
    const own = library.activeProject()
    const isOther = ops
      .readDecks()
      .some(({ id, bus, phase }) => bus === 'main' && phase !== 'silent' && library.projectOf(id) !== own)
    return isOther ? OTHER_SHOW : null
  }
}
