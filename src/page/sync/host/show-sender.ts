import type { Stop } from '#shared/scope'
import { SettingsReader } from '#shared/sync/config/capture'
import type { SyncContentSnapshot } from '#shared/sync/content'
import type { SyncScope } from '#shared/sync/scope'
import { failureText } from '#shared/text/failure-text'
import { syncFingerprint } from '../fingerprint'
import type { Session } from '../session'
import { cardsOfVersion } from '../shared-show'
import { captureSyncContent, sameContent } from './content'
import { createMetaPacing } from './meta-pacing'
import { SettingsSender } from './settings-sender'

/** A show that is edited is described once the hand rests. */
const REST_MS = 120
const NOT_SENT = '演出内容暂未同步，当前播放继续。'

/** A version of the show that followers have or are being given, with all that its host tells them of it. */
export interface SharedVersion {
  /** As it was described. */
  readonly scope: SyncScope
  readonly fingerprint: string
  /** Of its content, as the desktop half counts; 0 before the first description. */
  readonly revision: number
  readonly cards: ReturnType<typeof cardsOfVersion>
  readonly settings: SettingsSender
  readonly meta: ReturnType<typeof createMetaPacing>
}

/**
 * Says which show is open here, and describes it, so that whoever lacks it or a song of it can have it. Answers the newest
 * version, and those before at which followers still are.
 */
export function sendShow(
  session: Session,
  first: Pick<SharedVersion, 'scope' | 'fingerprint'>,
): () => readonly SharedVersion[] {
  const { player, bridge, scope: life } = session
  const { env, library } = player
  const reader = new SettingsReader()
  const versionOf = (scope: SyncScope, fingerprint: string, revision: number, before?: SharedVersion) => ({
    scope,
    fingerprint,
    revision,
    cards: cardsOfVersion(scope),
    settings: new SettingsSender(before?.settings),
    meta: createMetaPacing(),
  })
  let versions: [SharedVersion, ...SharedVersion[]] = [versionOf(first.scope, first.fingerprint, 0)]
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
    const [newest] = versions
    const isSameMusic = scope.canonical === newest.scope.canonical
    const fingerprint = isSameMusic ? newest.fingerprint : await syncFingerprint(scope)
    const snapshot = captureSyncContent(reader, scope, fingerprint)
    if (!isOpen() || (described && sameContent(described, snapshot))) return
    const status = await bridge.setContent(snapshot)
    if (!isOpen()) return
    if (status.lostFiles.length > 0) return session.leaveOut(status.lostFiles)
    described = snapshot
    const { contentRevision } = status
    if (contentRevision !== newest.revision) {
      const known = new Set(status.versions.map((version) => version.contentRevision))
      const before = versions.filter(({ revision }) => known.has(revision))
      versions = [versionOf(scope, fingerprint, contentRevision, newest), ...before]
    }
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
  return () => versions
}
