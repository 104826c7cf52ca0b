import type { Project } from '#shared/show/records'
import { type SyncScope, syncScope } from '#shared/sync/scope'
import type { Player } from '../../player/player'

export const CHANGED_SHOW =
  '原始音乐文件或演出场景已变更，同步已退出；当前播放继续。请在各机选择原始音乐及数量一致的演出后重新匹配。'

export interface Pairing {
  readonly scope: SyncScope
  readonly fingerprint: string
  /** Of what the host has sent; none while this computer has music of its own. */
  readonly revision?: number
}

/** The show of this computer that follows the host's, for as long as it has the music with which it was paired. */
export class PairedShow {
  readonly #library: Player['library']
  #pairing: Pairing
  #made: { readonly project: Project; readonly scope: SyncScope | null } | null = null

  constructor(library: Player['library'], pairing: Pairing) {
    this.#library = library
    this.#pairing = pairing
  }

  get fingerprint(): string {
    return this.#pairing.fingerprint
  }

  get revision(): number {
    return this.#pairing.revision ?? 0
  }

  /** As it is now; none when it has gone, or has other music by now. */
  get scope(): SyncScope | null {
    const project = this.#library.project(this.#pairing.scope.projectId)
    if (!project) return null
    if (this.#made?.project !== project) this.#made = { project, scope: syncScope(project) }
    const { scope } = this.#made
    return this.hasMusicOf(scope) ? scope : null
  }

  /** The same, for whoever can't go on without it. */
  here(): SyncScope {
    const { scope } = this
    if (!scope) throw new Error(CHANGED_SHOW)
    return scope
  }

  hasMusicOf(scope: SyncScope | null): scope is SyncScope {
    return scope?.canonical === this.#pairing.scope.canonical
  }

  /** Another show takes its place. */
  become(pairing: Pairing): void {
    this.#pairing = pairing
  }
}
