import type { Stop } from '#shared/scope'
import { everyPeerSupports } from '#shared/sync/capabilities'
import { SettingsReader } from '#shared/sync/config/capture'
import type { SyncContentSnapshot } from '#shared/sync/content'
import type { SyncStateFrame } from '#shared/sync/frames'
import { validSyncFrame } from '#shared/sync/frames'
import { type SyncScope, syncContentIdentity, syncReady } from '#shared/sync/scope'
import { failureText } from '#shared/text/failure-text'
import { captureSyncFrame } from './capture'
import { captureSyncContent, sameContent } from './content'
import { syncFingerprint } from './fingerprint'
import type { Session } from './session'
import { SettingsSender } from './settings-sender'

const TICK_MS = 50
/** What nobody changes is told again now and then. */
const META_MS = 1000
/** A show that is edited is described once the hand rests. */
const CONTENT_MS = 120

const NOT_SENT = '同步发送失败，本机播放继续。'
const OUT_OF_BOUNDS = '同步状态超出支持范围，请检查演出曲目。'
const CONTENT_NOT_SENT = '演出内容暂未同步，当前播放继续。'
export const CUE_DATA_UPGRADE = '从机版本不支持未分类卡片，请升级从机；同步暂缓，当前播放继续。'

/** What followers know of a show that this computer shares with them. */
interface Pairing {
  readonly projectId: string
  readonly canonical: string
  readonly fingerprint: string
  readonly identity: string
}

const pairingOf = (scope: SyncScope, fingerprint: string): Pairing => ({
  projectId: scope.projectId,
  canonical: scope.canonical,
  fingerprint,
  identity: syncContentIdentity(scope),
})

/** Tells followers what this computer plays, twenty times a second, and its show whenever that changes. */
export function leadShow(session: Session, first: { scope: SyncScope; fingerprint: string }): void {
  const { player, bridge, joined, phrases, scope: life } = session
  const { env, store, library } = player
  const shared = () => session.sharedShow().scope
  const sender = new SettingsSender()
  let pairing = pairingOf(first.scope, first.fingerprint)

  let seekRevision = 0
  life.add(
    player.moments.on('moved', ({ id, bus }) => {
      if (bus === 'main' && id === store.get().playingId) seekRevision += 1
    }),
  )

  let lastMeta = { text: '', at: 0 }
  const isPaired = (scope: SyncScope | null): scope is SyncScope =>
    scope?.projectId === pairing.projectId && syncContentIdentity(scope) === pairing.identity

  async function publish(): Promise<void> {
    const status = session.status()
    const scope = shared()
    const project = status.project
    if (!status.connected || scope?.projectId !== pairing.projectId) return
    if (project && project.sourceId !== pairing.projectId) return
    // Uncategorised cards are nothing that older followers know.
    const isHeldUp =
      !everyPeerSupports(status, 'track-cue-data-v1') && scope.tracks.some(({ categoryId }) => !categoryId)
    session.warn(CUE_DATA_UPGRADE, isHeldUp)
    if (isHeldUp) return

    const { fingerprint } = pairing
    const about = {
      version: 1,
      fingerprint,
      projectId: pairing.projectId,
      ...(project && { projectRevision: project.revision }),
      ...(status.contentRevision > 0 && { contentRevision: status.contentRevision }),
    } as const
    const current = isPaired(scope) ? scope : lastScope
    if (!current) return
    lastScope = current
    const moment = { scope: current, status, phrases: phrases.get(), now: env.now() }
    const settings = await sender.send(moment, (settingsChunk) =>
      bridge.publish({ ...about, seekRevision: 0, runs: [], settingsChunk }),
    )
    if (life.ended || pairing.fingerprint !== fingerprint) return

    const { runs, meta } = captureSyncFrame(settings.scope, player, joined)
    const frame: SyncStateFrame = { ...about, seekRevision, runs, settingsRevision: settings.revision }
    const whole = { ...frame, meta }
    if (!validSyncFrame(whole, settings.scope, fingerprint)) throw new Error(OUT_OF_BOUNDS)
    const text = `${settings.revision}${JSON.stringify(meta)}`
    const isKnown = status.settingsRevision >= settings.revision && text === lastMeta.text
    const isDue = !isKnown || env.now() - lastMeta.at >= META_MS
    if (isDue) lastMeta = { text, at: env.now() }
    await bridge.publish(isDue ? whole : frame)
  }
  let lastScope: SyncScope | null = first.scope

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
      if (!life.ended) session.stop(failureText(error) || NOT_SENT)
    } finally {
      isPublishing = false
      if (isBehind && stopTicking) void tick()
    }
  }
  // A start is told at once: each moment that it waits is missing at the followers.
  life.add(
    player.moments.on('sounding', () => {
      if (stopTicking) life.add(env.timer(0, () => void tick()))
    }),
  )

  let stopTicking: Stop | null = null
  function follow(): void {
    const { connected } = session.status()
    if (!connected || life.ended) {
      stopTicking?.()
      stopTicking = null
      return
    }
    if (stopTicking) return
    const next = () => {
      stopTicking = env.timer(TICK_MS, next)
      void tick()
    }
    next()
  }
  life.add(() => stopTicking?.())
  life.add(session.onStatus(follow))
  let peers = 0
  life.add(
    session.onStatus(() => {
      const { length } = session.status().peers
      if (length !== peers) lastMeta = { text: '', at: 0 }
      peers = length
    }),
  )

  const reader = new SettingsReader()
  let described: SyncContentSnapshot | null = null
  let isDescribing = false
  let stopWaiting: Stop = () => {}
  life.add(() => stopWaiting())

  function describeSoon(): void {
    if (isDescribing) return
    stopWaiting()
    stopWaiting = env.timer(CONTENT_MS, () => void describe())
  }

  /** Whoever lacks the show, or a song of it, can have it as it is now. */
  async function describe(): Promise<void> {
    const scope = shared()
    if (!scope || scope.tracks.length === 0 || !syncReadyToShare(scope)) return
    isDescribing = true
    try {
      const fingerprint =
        scope.canonical === pairing.canonical ? pairing.fingerprint : await syncFingerprint(scope)
      if (life.ended) return
      const snapshot = captureSyncContent(reader, scope, fingerprint)
      if (described && sameContent(described, snapshot)) return
      const status = await bridge.setContent(snapshot)
      if (life.ended || announced !== scope.projectId) return
      described = snapshot
      const next = pairingOf(scope, fingerprint)
      if (next.identity !== pairing.identity) {
        sender.reset()
        lastMeta = { text: '', at: 0 }
        lastScope = scope
      }
      pairing = next
      session.accept(status)
      session.warn(CONTENT_NOT_SENT, false)
    } catch (error) {
      if (!life.ended) session.warn(failureText(error) || CONTENT_NOT_SENT, true)
    } finally {
      isDescribing = false
      if (!life.ended && shared() !== scope) describeSoon()
    }
  }

  let announced = first.scope.projectId
  let announcedName = first.scope.name
  function announce(): void {
    const project = library.activeProject()
    if (!project || (project.id === announced && project.name === announcedName)) return
    if (project.id !== announced) {
      described = null
      sender.reset()
      lastMeta = { text: '', at: 0 }
    }
    announced = project.id
    announcedName = project.name
    const notice = { version: 1, selectionOnly: true, sourceId: project.id, name: project.name } as const
    bridge.setContent(notice).then(
      (status) => {
        if (!life.ended && announced === project.id) session.accept(status)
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
  follow()
}

const syncReadyToShare = (scope: SyncScope) => syncReady(scope) || scope.tracks.some(({ mediaId }) => mediaId)
