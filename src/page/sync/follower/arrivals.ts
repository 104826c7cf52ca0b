import type { SyncReceivedContent } from '#shared/sync/content'
import { failureText } from '#shared/text/failure-text'
import { syncFingerprint } from '../fingerprint'
import type { Session } from '../session'
import { createMirrors } from './mirror'
import type { Pairing } from './paired-show'

/** Shows of the host that have arrived with all their music, and become mirrors here. */
export interface Arrivals {
  receive(content: SyncReceivedContent): Promise<void>
  /** What is being made ready is no longer wanted. */
  drop(): void
}

/** `follow` is called with each mirror once it is there to be followed with. */
export function followArrivals(session: Session, follow: (mirror: Pairing) => void): Arrivals {
  const { player, bridge, scope: life } = session
  const mirrors = createMirrors(player)
  let newest = 0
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
        const scope = await mirrors.make(content, isCurrent)
        const made = await syncFingerprint(scope)
        if (!isCurrent()) return
        if (made !== fingerprint) throw new Error('镜像素材校验不一致')
        follow({ scope, fingerprint })
        const status = await bridge.contentApplied({ revision, fingerprint })
        session.accept(status)
      } catch (error) {
        if (!isCurrent()) return
        session.warn(failureText(error) || '演出镜像准备失败，当前播放继续。', true)
        bridge.contentApplied({ revision, fingerprint, error: true }).catch(() => {})
      }
    },
    drop() {
      newest += 1
    },
  }
}
