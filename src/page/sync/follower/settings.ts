import type { Project } from '#shared/show/records'
import { applySyncConfig } from '#shared/sync/config/apply'
import type { SyncConfig } from '#shared/sync/config/records'
import type { SyncSettingsChunk } from '#shared/sync/frames'
import { type SyncScope, syncScope } from '#shared/sync/scope'
import { SyncSettingsInbox } from '#shared/sync/settings'
import { losesWriting, writingMark } from '#shared/sync/writing'
import { unpack } from '../packing'
import type { Session } from '../session'
import { keepCopy } from './keep-copy'
import type { PairedShow } from './paired-show'
import type { PitchCopies } from './pitch'
import type { FollowedPlayback } from './playback'

const CLOSED = '同步演出已关闭'
const NOT_KEPT = '本机演出无法保留副本，已退出跟随；当前播放继续。'
const OTHER_MUSIC = '同步设置不能替换本机音乐文件'

/** The settings of the host's show on their way into the one of this computer. */
export interface FollowedSettings {
  /** Of those that it has; 0 before the first. */
  readonly revision: number
  /** Resolves once the part is used; fails where the settings can't be. */
  receive(part: SyncSettingsChunk): Promise<void>
  /** The host sends everything anew. */
  startOver(): void
}

export function followSettings(
  { player, bridge, joined, stop }: Session,
  paired: PairedShow,
  pitch: PitchCopies,
  playback: FollowedPlayback,
): FollowedSettings {
  const { library, following, ops } = player
  let inbox = new SyncSettingsInbox()
  let isKeeping = false
  /** The show that has the host's settings already: since then nobody here has written anything into it. */
  let taken = ''

  /** Puts the settings into the show, all of them or none. False: they have to come again. */
  function apply(scope: SyncScope, config: SyncConfig): boolean {
    const { project } = scope
    if (library.project(project.id) !== project) throw new Error(CLOSED)
    const wanted = applySyncConfig(scope, config)
    if (taken !== project.id && losesWriting(project, wanted)) {
      void keep(project)
      return false
    }
    // An older host says nothing of lyrics and markers: they are still this computer's own.
    const kept = config.showData ? { ...wanted, keptWriting: writingMark(wanted) } : wanted
    const next = pitch.reconcile(project, kept)
    const nextScope = syncScope(next)
    if (!paired.hasMusicOf(nextScope)) throw new Error(OTHER_MUSIC)
    following.apply(() => {
      playback.takeSettings(nextScope)
      ops.replaceProject(project, next)
    })
    taken = project.id
    for (const subject of joined) subject.takePhrases?.(config.cueQuickPhrases?.phrases ?? null)
    return true
  }

  async function keep(project: Project): Promise<void> {
    if (isKeeping) return
    isKeeping = true
    try {
      await keepCopy(player, project)
    } catch {
      stop(NOT_KEPT)
    } finally {
      isKeeping = false
    }
  }

  const acknowledge = () => void bridge.acknowledgeSettings(inbox.revision).catch(() => {})

  return {
    get revision() {
      return inbox.revision
    },

    async receive(part) {
      const own = inbox
      const whole = own.receive(part)
      if (!whole) {
        // The host asks again when it hasn't heard the answer.
        if (part.part === 0 && part.revision === own.revision) acknowledge()
        return
      }
      const text = whole.isPacked ? await unpack(whole.text) : whole.text
      // It has said everything anew meanwhile.
      if (own !== inbox) return
      const arrived = own.read(whole.revision, text)
      if (!arrived || !apply(paired.here(), arrived.config)) return
      own.commit(arrived.revision, arrived.config)
      acknowledge()
    },

    startOver() {
      inbox = new SyncSettingsInbox()
    },
  }
}
