import type { Stop } from '#shared/scope'
import { everyPeerSupports } from '#shared/sync/capabilities'
import { type SyncMeta, type SyncStateFrame, validSyncFrame } from '#shared/sync/frames'
import type { SyncStatus } from '#shared/sync/records'
import type { SyncScope } from '#shared/sync/scope'
import { failureText } from '#shared/text/failure-text'
import type { Session } from '../session'
import { earlierShow } from '../shared-show'
import { captureSyncFrame } from './capture'
import { tellOfFollowers } from './followers-news'
import { readPhrases } from './phrases'
import { type SentSettings, SettingsSender } from './settings-sender'
import { hasSameCards, type SharedVersion, sendShow } from './show-sender'

const TICK_MS = 50
/** What nobody changes is told again now and then. */
const META_MS = 1000

const NOT_SENT = '同步发送失败，本机播放继续。'
const OUT_OF_BOUNDS = '同步状态超出支持范围，请检查演出曲目。'
const CUE_DATA_UPGRADE = '从机版本不支持未分类卡片，请升级从机；同步暂缓，当前播放继续。'

/** A version of the show, and which settings of it. */
interface Told {
  readonly about: Pick<
    SyncStateFrame,
    'version' | 'fingerprint' | 'projectId' | 'projectRevision' | 'contentRevision'
  >
  readonly settings: SentSettings
  readonly sender: SettingsSender
}

/** Tells followers what this computer plays, twenty times a second, and its show whenever that changes. */
export function leadShow(session: Session, first: SharedVersion): void {
  const { player, bridge, joined, scope: life } = session
  const phrases = readPhrases(life, session.warn)
  const { env, store, moments } = player
  let sender = new SettingsSender()
  const meta = createMetaPacing()
  /** What followers have been told frames are about. */
  let told: Told | null = null
  /** The same of versions of the show at which some may still be: they go on with these until the next one is there. */
  const earlier = new Set<Told & { readonly asNow: ReturnType<typeof earlierShow> }>()
  const version = sendShow(session, first, () => {
    if (told) earlier.add({ ...told, asNow: earlierShow(told.settings.scope) })
    told = null
    sender = new SettingsSender(sender)
    meta.forget()
  })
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

  /** The open show, as long as followers have its cards: else the version that they have. */
  let known = first.scope
  function currentScope(): SyncScope | null {
    const { scope } = session.sharedShow()
    const shared = version()
    if (scope?.projectId !== shared.scope.projectId) return null
    if (hasSameCards(scope, shared.scope)) known = scope
    else if (!hasSameCards(known, shared.scope)) known = shared.scope
    return known
  }

  async function publish(): Promise<void> {
    const status = session.status()
    const { project, contentRevision } = status
    const scope = currentScope()
    if (!status.connected || !scope || (project && project.sourceId !== scope.projectId)) return
    // Cards in no category are nothing that older followers know.
    const isHeldUp =
      !everyPeerSupports(status, 'track-cue-data-v1') && scope.tracks.some(({ categoryId }) => !categoryId)
    session.warn(CUE_DATA_UPGRADE, isHeldUp)
    if (isHeldUp) return

    const { fingerprint } = version()
    const about = {
      version: 1,
      fingerprint,
      projectId: scope.projectId,
      ...(project && { projectRevision: project.revision }),
      ...(contentRevision > 0 && { contentRevision }),
    } as const
    const own = sender
    const settings = await sendSettings(own, about, scope, status)
    if (life.ended || version().fingerprint !== fingerprint) return
    told = { about, settings, sender: own }
    const frame = frameOf(told)
    if (!validSyncFrame(frame, settings.scope, fingerprint)) throw new Error(OUT_OF_BOUNDS)
    const isSettled = status.settingsRevision >= settings.revision
    const { meta: shown, ...bare } = frame
    await bridge.publish(meta.isDue(shown, isSettled, env.now()) ? frame : bare)
    const before = { ...status, settingsRevision: status.earlierSettingsRevision }
    for (const one of earlier) {
      const present = one.asNow(session.sharedShow().scope)
      const settings = await sendSettings(one.sender, one.about, present, before)
      if (!(await bridge.publish(frameOf({ ...one, settings })))) earlier.delete(one)
    }
  }

  const sendSettings = (own: SettingsSender, about: Told['about'], scope: SyncScope, status: SyncStatus) =>
    own.send({ scope, status, phrases: phrases.get(), now: env.now() }, (settingsChunk) =>
      bridge.publish({ ...about, seekRevision: 0, runs: [], settingsChunk }),
    )

  const frameOf = ({ about, settings }: Told) => ({
    ...about,
    seekRevision,
    settingsRevision: settings.revision,
    ...captureSyncFrame(settings.scope, player, joined, moved),
  })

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
  let seen = ''
  function followStatus(): void {
    const { connected, peers, settingsRevision } = session.status()
    // Whoever has just taken settings over waits for the whole state.
    const now = `${peers.length} ${settingsRevision}`
    if (now !== seen) meta.forget()
    seen = now
    if (!connected) rest()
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

/** Selection, volume and switches go along when they have changed, and once a second for whoever missed them. */
function createMetaPacing() {
  let last = { text: '', at: 0 }
  return {
    forget() {
      last = { text: '', at: 0 }
    },
    isDue(meta: SyncMeta, isSettled: boolean, now: number): boolean {
      const text = JSON.stringify(meta)
      if (isSettled && text === last.text && now - last.at < META_MS) return false
      last = { text, at: now }
      return true
    },
  }
}
