import type { Stop } from '#shared/scope'
import { everyPeerSupports } from '#shared/sync/capabilities'
import { validSyncFrame } from '#shared/sync/frames'
import type { SyncStatus, SyncVersion } from '#shared/sync/records'
import type { SyncScope } from '#shared/sync/scope'
import { failureText } from '#shared/text/failure-text'
import type { Session } from '../session'
import { captureSyncFrame } from './capture'
import { tellOfFollowers } from './followers-news'
import { readPhrases } from './phrases'
import { type SharedVersion, sendShow } from './show-sender'

const TICK_MS = 50

const NOT_SENT = '同步发送失败，本机播放继续。'
const OUT_OF_BOUNDS = '同步状态超出支持范围，请检查演出曲目。'
const CUE_DATA_UPGRADE = '从机版本不支持未分类卡片，请升级从机；同步暂缓，当前播放继续。'

/** Tells followers what this computer plays, twenty times a second, and its show whenever that changes. */
export function leadShow(session: Session, first: Pick<SharedVersion, 'scope' | 'fingerprint'>): void {
  const { player, bridge, joined, scope: life } = session
  const phrases = readPhrases(life, session.warn)
  const { env, store, moments } = player
  const versions = sendShow(session, first)
  tellOfFollowers(session)

  let seekRevision = 0
  const moved = new Set<string>()
  life.add(
    moments.on('moved', ({ id, bus }) => {
      if (bus !== 'main') return
      moved.add(id)
      if (id === store.get().playingId) seekRevision += 1
    }),
  )

  async function publish(): Promise<void> {
    const status = session.status()
    const { scope } = session.sharedShow()
    if (!status.connected || !scope || (status.project && status.project.sourceId !== scope.projectId)) return
    // Cards in no category are nothing that older followers know.
    const isHeldUp =
      !everyPeerSupports(status, 'track-cue-data-v1') && scope.tracks.some(({ categoryId }) => !categoryId)
    session.warn(CUE_DATA_UPGRADE, isHeldUp)
    if (isHeldUp) return
    for (const version of versions()) {
      const listeners = status.versions.find(({ contentRevision }) => contentRevision === version.revision)
      if (listeners && version.scope.projectId === scope.projectId) {
        await tell(version, listeners, scope, status)
      }
    }
  }

  /** Tells all followers that have this version of the open show what is played, and with which settings. */
  async function tell(
    { fingerprint, revision, cards, settings: sender, meta }: SharedVersion,
    listeners: SyncVersion,
    present: SyncScope,
    { project, peers }: SyncStatus,
  ): Promise<void> {
    const about = {
      version: 1,
      fingerprint,
      projectId: present.projectId,
      ...(project && { projectRevision: project.revision }),
      ...(revision > 0 && { contentRevision: revision }),
    } as const
    const settings = await sender.send(
      { ...listeners, scope: cards(present), peers, phrases: phrases.get(), now: env.now() },
      (settingsChunk) => bridge.publish({ ...about, seekRevision: 0, runs: [], settingsChunk }),
    )
    if (life.ended) return
    const { meta: shown, ...captured } = captureSyncFrame(settings.scope, player, joined, moved)
    const frame = { ...about, seekRevision, settingsRevision: settings.revision, ...captured }
    const isSettled = listeners.settingsRevision >= settings.revision
    const whole = { ...frame, meta: shown }
    if (!validSyncFrame(whole, settings.scope, fingerprint)) throw new Error(OUT_OF_BOUNDS)
    await bridge.publish(meta.isDue(shown, listeners, isSettled, env.now()) ? whole : frame)
  }

  let isPublishing = false
  /** Something has happened that the frame on its way doesn't tell. */
  let isBehind = false
  async function tick(): Promise<void> {
    isBehind = isPublishing
    if (isPublishing) return
    isPublishing = true
    try {
      await publish()
    } catch (error) {
      session.stop(failureText(error) || NOT_SENT)
    } finally {
      isPublishing = false
      if (isBehind && stopTicking) void tick()
    }
  }

  let stopTicking: Stop | null = null
  const tickOn = () => {
    stopTicking = env.timer(TICK_MS, tickOn)
    void tick()
  }
  const rest = () => {
    stopTicking?.()
    stopTicking = null
  }
  const followStatus = () => {
    if (!session.status().connected) rest()
    else if (!stopTicking) tickOn()
  }
  life.add(rest)
  life.add(session.onStatus(followStatus))
  followStatus()
  // A start is told at once: each moment that it waits is missing at the followers.
  let cancelNews: Stop = () => {}
  life.add(() => cancelNews())
  life.add(
    moments.on('sounding', () => {
      cancelNews()
      if (stopTicking) cancelNews = env.timer(0, () => void tick())
    }),
  )
}
