import type { Stop } from '#shared/scope'
import { SettingsReader } from '#shared/sync/config/capture'
import type { SyncContentSnapshot } from '#shared/sync/content'
import { type SyncScope, syncContentIdentity } from '#shared/sync/scope'
import { failureText } from '#shared/text/failure-text'
import { syncFingerprint } from '../fingerprint'
import type { Session } from '../session'
import { captureSyncContent, sameContent } from './content'

/** A show that is edited is described once the hand rests. */
const REST_MS = 120
const NOT_SENT = '演出内容暂未同步，当前播放继续。'

/** The show and the music that followers have, or are being given. */
export interface SharedVersion {
  readonly scope: SyncScope
  readonly fingerprint: string
}

export const hasSameCards = (one: SyncScope, other: SyncScope): boolean =>
  syncContentIdentity(one) === syncContentIdentity(other)

/**
 * Says which show is open here, and describes it, so that whoever lacks it or a song of it can have it. `renewed` is told
 * when followers have to begin anew, with another show or with other cards.
 */
export function sendShow(session: Session, first: SharedVersion, renewed: () => void): () => SharedVersion {
  const { player, bridge, scope: life } = session
  const { env, library } = player
  const reader = new SettingsReader()
  let version = first
  /** What the desktop half knows. */
  let described: SyncContentSnapshot | null = null
  let announced = { id: first.scope.projectId, name: first.scope.name }
  /** A description holds until another show is opened, also when this one comes back. */
  let openings = 0
  let isDescribing = false
  /** Why the last description could not be sent, as the operator reads it. */
  let failure = ''
  let stopWaiting: Stop = () => {}
  life.add(() => stopWaiting())

  async function describe(scope: SyncScope, isOpen: () => boolean): Promise<void> {
    const isSameMusic = scope.canonical === version.scope.canonical
    const fingerprint = isSameMusic ? version.fingerprint : await syncFingerprint(scope)
    const snapshot = captureSyncContent(reader, scope, fingerprint)
    if (!isOpen() || (described && sameContent(described, snapshot))) return
    const status = await bridge.setContent(snapshot)
    if (!isOpen()) return
    described = snapshot
    if (!hasSameCards(version.scope, scope)) renewed()
    version = { scope, fingerprint }
    session.accept(status)
  }

  function describeSoon(): void {
    stopWaiting()
    stopWaiting = env.timer(REST_MS, async () => {
      const { scope } = session.sharedShow()
      if (isDescribing || !scope?.tracks.some(({ mediaId }) => mediaId)) return
      isDescribing = true
      const opening = openings
      const isOpen = () => !life.ended && openings === opening
      try {
        await describe(scope, isOpen)
        if (failure) session.warn(failure, false)
      } catch (error) {
        failure = failureText(error) || NOT_SENT
        if (!life.ended) session.warn(failure, true)
      } finally {
        isDescribing = false
        if (!life.ended && !(isOpen() && session.sharedShow().scope === scope)) describeSoon()
      }
    })
  }

  function announce(): void {
    const project = library.activeProject()
    if (!project || (project.id === announced.id && project.name === announced.name)) return
    const { id, name } = project
    if (id !== announced.id) {
      openings += 1
      described = null
      renewed()
    }
    announced = { id, name }
    bridge.setContent({ version: 1, selectionOnly: true, sourceId: id, name }).then(
      (status) => {
        if (announced.id === id) session.accept(status)
      },
      () => {},
    )
  }

  life.add(
    session.watchShow(() => {
      announce()
      describeSoon()
    }),
  )
  describeSoon()
  return () => version
}
