import type { Project } from '#shared/show/records'
import { applySyncConfig } from '#shared/sync/config/apply'
import type { SyncConfig } from '#shared/sync/config/records'
import type { SyncReceivedContent } from '#shared/sync/content'
import {
  MAX_FRAME_AGE_MS,
  type SyncFrameEnvelope,
  type SyncMeta,
  type SyncStateFrame,
  validSyncFrame,
} from '#shared/sync/frames'
import { sameProject } from '#shared/sync/projects'
import type { SyncProject, SyncStatus, SyncStopAll } from '#shared/sync/records'
import { type SyncScope, syncPlaces, syncScope } from '#shared/sync/scope'
import { SyncSettingsInbox } from '#shared/sync/settings'
import { failureText } from '#shared/text/failure-text'
import { syncFingerprint } from '../fingerprint'
import { WITHOUT_SHOW } from '../own-show'
import type { Session } from '../session'
import { createMirrors } from './mirror'
import type { PitchCopies } from './pitch'
import { SyncReplica, type SyncTransportRecord } from './replica'

export const CHANGED_SHOW =
  '原始音乐文件或演出场景已变更，同步已退出；当前播放继续。请在各机选择原始音乐及数量一致的演出后重新匹配。'
const NO_MATCH = '同步状态不匹配，已退出跟随；当前播放继续。'
const NOT_APPLIED = '无法应用同步状态，本机播放继续。'
const CLOSED = '同步演出已关闭'
const OTHER_MUSIC = '同步设置不能替换本机音乐文件'

/** Whether a message is about the show that this computer follows, as the host has it open now. */
export function isOfBoundShow({ projectBinding: binding }: SyncStatus, project: SyncProject): boolean {
  if (!binding) return true
  return (
    binding.state === 'following' && sameProject(binding, project) && binding.revision === project.revision
  )
}

export interface Follower {
  /** The show here still has the music with which it was paired. */
  isPaired(): boolean
  receiveFrame(envelope: SyncFrameEnvelope): void
  receiveStopAll(stop: SyncStopAll): void
  receiveContent(content: SyncReceivedContent): Promise<void>
  /** The host has another show open, or this one again: what sounds here goes on. */
  suspend(status: SyncStatus): void
  /** The host is lost, or left. */
  release(): void
  /** Music that is being made ready belongs to a connection that has ended. */
  dropContent(): void
}

interface Pairing {
  readonly projectId: string
  readonly canonical: string
  readonly fingerprint: string
}

/** Does on this computer what the host does on its own. */
export function followHost(
  session: Session,
  first: { scope: SyncScope; fingerprint: string },
  pitch: PitchCopies,
): Follower {
  const { player, bridge, joined, scope: life } = session
  const { env, library, following, ops } = player
  const mirrors = createMirrors(player)
  let pairing: Pairing = {
    projectId: first.scope.projectId,
    canonical: first.scope.canonical,
    fingerprint: first.fingerprint,
  }
  let inbox = new SyncSettingsInbox()
  let replica: SyncReplica | null = null
  /** What the last replica has acted on. */
  let transport: readonly SyncTransportRecord[] = []
  /** Selection and switches of the host are known: they come with the first frame that counts. */
  let hasMeta = false
  let appliedStop = session.status().globalStopRevision
  let contents = 0
  let made: { readonly project: Project; readonly scope: SyncScope | null } | null = null

  function currentScope(): SyncScope | null {
    const project = library.project(pairing.projectId)
    if (!project) return null
    if (made?.project !== project) made = { project, scope: syncScope(project) }
    return made.scope
  }

  const isPaired = (scope: SyncScope | null): scope is SyncScope => scope?.canonical === pairing.canonical

  function reset(): void {
    inbox = new SyncSettingsInbox()
    hasMeta = false
    for (const subject of joined) subject.again?.()
  }

  function letReplicaGo(): void {
    replica?.release()
    replica = null
  }

  function suspend(): void {
    if (replica) transport = replica.transportState()
    pitch.clear()
    letReplicaGo()
    reset()
  }

  function replicaOf(scope: SyncScope): SyncReplica {
    if (!replica) {
      const failed = (message: string) => session.stop(message)
      replica = new SyncReplica(scope, { decks: following.decks, now: env.now, failed })
      replica.adoptTransportState(transport)
      transport = []
    } else replica.updateScope(scope)
    return replica
  }

  /** Puts the host's settings into the show, all of them or none. */
  function configure(scope: SyncScope, config: SyncConfig): void {
    const { project } = scope
    if (library.project(project.id) !== project) throw new Error(CLOSED)
    const next = pitch.reconcile(project, applySyncConfig(scope, config))
    const nextScope = syncScope(next)
    if (!isPaired(nextScope)) throw new Error(OTHER_MUSIC)
    following.apply(() => {
      replica?.updateScope(nextScope)
      ops.replaceProject(project, next)
    })
    for (const subject of joined) subject.takePhrases?.(config.cueQuickPhrases?.phrases ?? null)
  }

  function receiveSettings(scope: SyncScope, chunk: unknown): void {
    const arrived = inbox.receive(chunk)
    if (arrived) {
      configure(scope, arrived.config)
      inbox.commit(arrived.revision, arrived.config)
      hasMeta = false
    }
    const { revision, part } = chunk as { revision: number; part: number }
    // The host asks again when it hasn't heard the answer.
    if (arrived || (part === 0 && revision === inbox.revision)) {
      bridge.acknowledgeSettings(inbox.revision).catch(() => {})
    }
  }

  function show(meta: SyncMeta, scope: SyncScope, envelope: SyncFrameEnvelope): void {
    const idOf = (place: number | null) => (place === null ? null : scope.tracks[place]!.id)
    const categoryOf = (place: number | null) => (place === null ? null : scope.categories[place]!)
    const { selectionRanges, selections } = meta
    const selected = selectionRanges
      ? selectionRanges.flatMap(([first, last]) => scope.tracks.slice(first, last + 1))
      : selections.map((place) => scope.tracks[place]!)
    following.showAsHost({
      projectId: scope.projectId,
      primaryId: idOf(meta.primary),
      selectedId: idOf(meta.selected),
      selectedIds: selected.map(({ id }) => id),
      categoryId: categoryOf(meta.category),
      volume: meta.volume,
      sequential: meta.sequential,
      sequentialCategoryId: categoryOf(meta.sequentialCategory),
    })
    for (const subject of joined) subject.show?.(meta, scope, envelope)
  }

  function apply(frame: SyncStateFrame, scope: SyncScope, envelope: SyncFrameEnvelope, age: number): void {
    const starts = frame.runs.filter(({ playing, stop }) => playing && !stop)
    const ids = starts.map(({ index }) => scope.tracks[index]!.id)
    if (!following.admit(ids, syncPlaces(scope))) return
    following.apply(() => {
      following.loopsOfHost(
        new Map(
          frame.runs.flatMap(({ index, loop }) =>
            loop === undefined ? [] : [[scope.tracks[index]!.id, loop] as const],
          ),
        ),
      )
      if (frame.meta) show(frame.meta, scope, envelope)
      replicaOf(scope).apply(frame, age)
    })
  }

  function receive(envelope: SyncFrameEnvelope): void {
    const { frame, project, ageMs, receivedAt, globalStopRevision } = envelope
    const status = session.status()
    if (!status.connected || !isOfBoundShow(status, project)) return
    const scope = currentScope()
    if (!isPaired(scope)) throw new Error(CHANGED_SHOW)
    const waited = env.wallClock() - receivedAt
    const isLate = ageMs < 0 || ageMs > MAX_FRAME_AGE_MS || waited > MAX_FRAME_AGE_MS
    const isOther = status.contentRevision > 0 && frame.contentRevision !== status.contentRevision
    if (globalStopRevision !== appliedStop || isOther || isLate) return
    if (frame.version !== 1 || frame.fingerprint !== pairing.fingerprint) throw new Error(NO_MATCH)
    if (frame.settingsChunk) {
      receiveSettings(scope, frame.settingsChunk)
      return
    }
    if (inbox.revision === 0 || frame.settingsRevision !== inbox.revision) return
    if (!validSyncFrame(frame, scope, pairing.fingerprint)) throw new Error(NO_MATCH)
    if (!frame.meta && !hasMeta) return
    hasMeta = true
    apply(frame, scope, envelope, ageMs + Math.max(0, waited))
  }

  return {
    isPaired: () => first.scope.projectId === WITHOUT_SHOW.id || isPaired(currentScope()),

    receiveFrame(envelope) {
      try {
        receive(envelope)
      } catch (error) {
        session.stop(failureText(error) || NOT_APPLIED)
      }
    },

    receiveStopAll({ revision, fadeSeconds, project }) {
      if (!isOfBoundShow(session.status(), project) || revision <= appliedStop) return
      appliedStop = revision
      letReplicaGo()
      hasMeta = false
      // It was only offered the show: what plays here is its own.
      if (!following.on.get()) return
      following.apply(() => {
        if (fadeSeconds > 0) ops.fadeStopAll(fadeSeconds, 'sync')
        else ops.stopAll('sync')
      })
    },

    async receiveContent(received) {
      const { manifest, project } = received
      const { revision, fingerprint } = manifest
      if (!isOfBoundShow(session.status(), project)) return
      contents += 1
      const own = contents
      const isCurrent = () => {
        const { authenticated, content } = session.status()
        const isWanted = content?.state === 'applying' && content.revision === revision
        return !life.ended && own === contents && authenticated && isWanted
      }
      try {
        const scope = await mirrors.make(received, isCurrent)
        const made = await syncFingerprint(scope)
        if (!isCurrent()) return
        if (made !== fingerprint) throw new Error('镜像素材校验不一致')
        suspend()
        pairing = { projectId: scope.projectId, canonical: scope.canonical, fingerprint }
        const status = await bridge.contentApplied({ revision, fingerprint })
        if (!life.ended) session.accept(status)
      } catch (error) {
        if (!isCurrent()) return
        session.warn(failureText(error) || '演出镜像准备失败，当前播放继续。', true)
        bridge.contentApplied({ revision, fingerprint, error: true }).catch(() => {})
      }
    },

    suspend(status) {
      contents += 1
      suspend()
      appliedStop = status.globalStopRevision
    },

    release() {
      contents += 1
      transport = []
      pitch.clear()
      letReplicaGo()
      reset()
    },

    dropContent() {
      contents += 1
    },
  }
}
