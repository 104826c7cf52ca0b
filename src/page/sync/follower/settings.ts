import { applySyncConfig } from '#shared/sync/config/apply'
import type { SyncConfig } from '#shared/sync/config/records'
import type { SyncSettingsChunk } from '#shared/sync/frames'
import { type SyncScope, syncScope } from '#shared/sync/scope'
import { SyncSettingsInbox } from '#shared/sync/settings'
import type { Session } from '../session'
import type { PairedShow } from './paired-show'
import type { PitchCopies } from './pitch'
import type { FollowedPlayback } from './playback'

const CLOSED = '同步演出已关闭'
const OTHER_MUSIC = '同步设置不能替换本机音乐文件'

/** The settings of the host's show on their way into the one of this computer. */
export interface FollowedSettings {
  /** Of those that it has; 0 before the first. */
  readonly revision: number
  receive(part: SyncSettingsChunk, scope: SyncScope): void
  /** The host sends everything anew. */
  startOver(): void
}

export function followSettings(
  { player, bridge, joined }: Session,
  paired: PairedShow,
  pitch: PitchCopies,
  playback: FollowedPlayback,
): FollowedSettings {
  const { library, following, ops } = player
  let inbox = new SyncSettingsInbox()

  /** Puts the settings into the show, all of them or none. */
  function apply(scope: SyncScope, config: SyncConfig): void {
    const { project } = scope
    if (library.project(project.id) !== project) throw new Error(CLOSED)
    const next = pitch.reconcile(project, applySyncConfig(scope, config))
    const nextScope = syncScope(next)
    if (!paired.hasMusicOf(nextScope)) throw new Error(OTHER_MUSIC)
    following.apply(() => {
      playback.takeSettings(nextScope)
      ops.replaceProject(project, next)
    })
    for (const subject of joined) subject.takePhrases?.(config.cueQuickPhrases?.phrases ?? null)
  }

  return {
    get revision() {
      return inbox.revision
    },

    receive(part, scope) {
      const arrived = inbox.receive(part)
      if (arrived) {
        apply(scope, arrived.config)
        inbox.commit(arrived.revision, arrived.config)
      }
      // The host asks again when it hasn't heard the answer.
      if (arrived || (part.part === 0 && part.revision === inbox.revision)) {
        bridge.acknowledgeSettings(inbox.revision).catch(() => {})
      }
    },

    startOver() {
      inbox = new SyncSettingsInbox()
    },
  }
}
