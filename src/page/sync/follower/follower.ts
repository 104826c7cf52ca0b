import type { SyncReceivedContent } from '#shared/sync/content'
import { MAX_FRAME_AGE_MS, type SyncFrameEnvelope, validSyncFrame } from '#shared/sync/frames'
import { sameProject } from '#shared/sync/projects'
import type { SyncProject, SyncStatus, SyncStopAll } from '#shared/sync/records'
import { failureText } from '#shared/text/failure-text'
import { WITHOUT_SHOW } from '../own-show'
import type { Session } from '../session'
import { followArrivals } from './arrivals'
import { PairedShow, type Pairing } from './paired-show'
import type { PitchCopies } from './pitch'
import { followPlayback } from './playback'
import { followSettings } from './settings'

const NOT_APPLIED = '无法应用同步状态，本机播放继续。'
const NO_MATCH = '同步状态不匹配，已退出跟随；当前播放继续。'

/** Whether a message is about the show that this computer follows, as the host has it open now. */
function isOfBoundShow({ projectBinding: binding }: SyncStatus, project: SyncProject): boolean {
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
  /** The host is silent for a moment. */
  wait(): void
  /** The host has another show open, or this one again: what sounds here goes on. */
  suspend(status: SyncStatus): void
  /** The host is lost, or left. */
  release(): void
}

/** Does on this computer what the host does on its own. */
export function followHost(session: Session, first: Pairing, pitch: PitchCopies): Follower {
  const { player, joined } = session
  const { env, library, following, ops } = player
  const paired = new PairedShow(library, first)
  const playback = followPlayback(session)
  const settings = followSettings(session, paired, pitch, playback)
  const arrivals = followArrivals(session, (mirror) => {
    suspend()
    paired.become(mirror)
  })
  let appliedStop = session.status().globalStopRevision

  /** The host says everything anew. */
  function startOver(): void {
    pitch.clear()
    settings.startOver()
    for (const subject of joined) subject.again?.()
  }

  function suspend(): void {
    playback.pause()
    startOver()
  }

  async function receive(envelope: SyncFrameEnvelope): Promise<void> {
    const { frame, project, ageMs, receivedAt, globalStopRevision } = envelope
    const status = session.status()
    if (!following.on.get() || !isOfBoundShow(status, project)) return
    const { fingerprint } = paired
    const scope = paired.here()
    const waited = env.wallClock() - receivedAt
    const isLate = ageMs < 0 || ageMs > MAX_FRAME_AGE_MS || waited > MAX_FRAME_AGE_MS
    // The host may speak of the version before until it hears that the next one is in use.
    const revision = Math.max(paired.revision, status.contentRevision)
    const isOther = revision > 0 && frame.contentRevision !== revision
    if (globalStopRevision !== appliedStop || isOther) return
    if (frame.version !== 1 || frame.fingerprint !== fingerprint) throw new Error(NO_MATCH)
    if (frame.settingsChunk) return settings.receive(frame.settingsChunk)
    if (isLate || settings.revision === 0 || frame.settingsRevision !== settings.revision) return
    if (!validSyncFrame(frame, scope, fingerprint)) throw new Error(NO_MATCH)
    playback.receive(frame, scope, envelope, ageMs + Math.max(0, waited))
  }

  return {
    isPaired: () => first.scope.projectId === WITHOUT_SHOW.id || paired.scope !== null,

    receiveFrame(envelope) {
      receive(envelope).catch((error) => session.stop(failureText(error) || NOT_APPLIED))
    },

    receiveStopAll({ revision, fadeSeconds, project }) {
      if (!isOfBoundShow(session.status(), project) || revision <= appliedStop) return
      appliedStop = revision
      playback.end()
      // It was only offered the show: what plays here is its own.
      if (!following.led.get()) return
      following.apply(() => {
        if (fadeSeconds > 0) ops.fadeStopAll(fadeSeconds, 'sync')
        else ops.stopAll('sync')
      })
    },

    async receiveContent(content) {
      if (isOfBoundShow(session.status(), content.project)) await arrivals.receive(content)
    },

    wait: () => playback.wait(),

    suspend(status) {
      arrivals.drop()
      suspend()
      appliedStop = status.globalStopRevision
    },

    release() {
      arrivals.drop()
      playback.end()
      startOver()
    },
  }
}
