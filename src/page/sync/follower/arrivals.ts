import type { SyncReceivedContent } from '#shared/sync/content'
import { findSyncMirror } from '#shared/sync/mirror'
import { failureText } from '#shared/text/failure-text'
import type { Session } from '../session'
import { createMirrors } from './mirror'
import type { Pairing } from './paired-show'

/** Shows of the host that have arrived with all their music, and become mirrors here. */
export interface Arrivals {
  receive(content: SyncReceivedContent): Promise<void>
  /** What is being made ready is no longer wanted. */
  drop(): void
}

/** `follow` is called with each mirror in the moment in which it takes its place among the shows. */
export function followArrivals(session: Session, follow: (mirror: Pairing) => void): Arrivals {
  const { player, bridge, scope: life } = session
  const mirrors = createMirrors(player)

  /** Who comes back to his host with its own show open has agreed to that long ago, and to its changes. */
  function takeKnownShow(): void {
    const { content, project } = session.status()
    if (content?.state !== 'offered' || !project) return
    const mirror = findSyncMirror(player.store.get().projects, project.originId, project.sourceId)
    if (mirror && mirror === player.library.activeProject()) {
      bridge.acceptContent().then(session.accept, () => {})
    }
  }
  life.add(session.onStatus(takeKnownShow))

  let newest = 0
  /** Why the last one could not be made ready, as the operator reads it. */
  let failure = ''
  return {
    async receive(content) {
      const { revision, fingerprint } = content.manifest
      newest += 1
      const own = newest
      const isCurrent = () => {
        const { content: wanted } = session.status()
        const isWanted = wanted?.state === 'applying' && wanted.revision === revision
        return !life.ended && own === newest && isWanted
      }
      try {
        await mirrors.make(content, isCurrent, (scope) => follow({ scope, fingerprint, revision }))
        if (!isCurrent()) return
        const status = await bridge.contentApplied({ revision, fingerprint })
        session.accept(status)
        if (failure) session.warn(failure, false)
      } catch (error) {
        if (!isCurrent()) return
        failure = failureText(error) || '演出镜像准备失败，当前播放继续。'
        session.warn(failure, true)
        bridge.contentApplied({ revision, fingerprint, error: true }).catch(() => {})
      }
    },
    drop() {
      newest += 1
    },
  }
}
