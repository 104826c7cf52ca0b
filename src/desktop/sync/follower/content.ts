import type { Scope } from '#shared/scope'
import {
  MAX_MEDIA_BYTES,
  MAX_SYNC_CARDS,
  type SyncContentManifest,
  type SyncContentState,
  type SyncContentSummary,
  summary,
} from '#shared/sync/content'
import { isCount, isFingerprint, isHex32, isRevision } from '#shared/sync/projects'
import type { SyncProject } from '#shared/sync/records'
import { errorCode } from '../../storage/files'
import { receiveContent } from '../content/receive'
import type { FollowerEvents, SyncTools } from '../tools'
import type { HostConnection } from './connection'

const INCOMPLETE = '演出接收未完成，请检查网络与磁盘后重试；当前播放继续。'

interface Offer extends SyncContentSummary {
  readonly project: SyncProject
  readonly ticket: string
}

/** What the content needs of the session that it belongs to. */
export interface ContentFollower {
  readonly scope: Scope
  readonly connection: HostConnection | null
  readonly authenticated: boolean
  /** It tells also those what it plays that still have an earlier version of its show. */
  readonly hostGoesOn: boolean
  accepts(project: unknown): project is SyncProject
  setReady(ready: boolean, fingerprint?: string): void
}

/** The music of the host's show on its way to this computer. */
export class FollowerContent {
  /** Of the music that this computer has from the host; 0 while it follows with its own. */
  revision = 0
  state: SyncContentState | null = null
  readonly #tools: SyncTools
  readonly #events: FollowerEvents
  readonly #session: ContentFollower
  #offer: Offer | null = null
  /** The operator has agreed, or had the same music from the start: later changes come by themselves. */
  #agreed = false
  /** All is there, and the page makes its mirror. */
  #applying: Offer | null = null
  #receiving: AbortController | null = null
  #unpin = () => {}

  constructor(tools: SyncTools, events: FollowerEvents, session: ContentFollower) {
    this.#tools = tools
    this.#events = events
    this.#session = session
    session.scope.add(() => this.#stopReceiving())
  }

  begin(revision: unknown, hasMusic: boolean): void {
    this.revision = isCount(revision) ? revision : 0
    this.#agreed = hasMusic
  }

  /** The music that is here already is that of the show again. */
  resume(revision: unknown): boolean {
    if (!isCount(revision) || revision < this.revision) return false
    this.dropOffer()
    this.revision = revision
    this.#agreed = true
    return true
  }

  dropOffer(): void {
    this.#stopReceiving()
    this.#offer = null
    this.state = null
  }

  connectionLost(): void {
    this.#stopReceiving()
    if (this.state && this.state.state !== 'ready') {
      this.state = { ...this.state, state: 'failed', message: '同步连接已断开，请重新配对；当前播放继续。' }
    }
  }

  /** The window is about to close. Should it stay open, the operator can ask again. */
  interrupt(): void {
    if (this.state?.state === 'receiving' && this.#offer) this.#fail(INCOMPLETE, this.#offer)
  }

  /** Whether the page may make a mirror of what it was handed. */
  isApplying(revision: unknown, fingerprint: unknown): boolean {
    return this.#applying?.revision === revision && this.#applying?.fingerprint === fingerprint
  }

  receiveOffer(message: Readonly<Record<string, unknown>>): void {
    if (!this.#session.accepts(message.project)) return
    const offer = offerOf(message)
    if (!offer) throw new Error('Invalid content offer')
    if (offer.revision < this.revision) return
    this.#offer = offer
    // What the page opens can't be called back: the newest offer has its turn then.
    if (!this.#applying) this.#consider(offer)
  }

  #consider(offer: Offer): void {
    this.#stopReceiving()
    if (!this.#session.hostGoesOn) this.#session.setReady(false)
    this.#tell('offered', '主机演出与本机不同，可接收为独立镜像，不覆盖本机演出。', offer)
    if (this.#agreed) void this.accept()
  }

  /** Fetches what was offered. How it goes, the status tells; after a failure the host is asked for a new offer. */
  async accept(): Promise<void> {
    const offer = this.#offer
    const { connection, authenticated } = this.#session
    if (!offer || !authenticated || !connection?.key || !this.#session.accepts(offer.project)) return
    if (this.state?.state === 'receiving' || this.state?.state === 'applying') return
    this.#agreed = true
    if (this.state?.state === 'failed') {
      connection.send({ type: 'content-retry' })
      return
    }
    const { media, clock, network } = this.#tools
    const receiving = new AbortController()
    this.#receiving = receiving
    const isCurrent = () => !receiving.signal.aborted && this.#session.accepts(offer.project)
    const message = '正在接收并校验主机演出，当前播放继续。'
    this.#tell('receiving', message, offer)
    try {
      const { manifest, assets } = await receiveContent({
        address: connection.endpoint,
        key: connection.key,
        offer,
        media,
        clock,
        network,
        signal: receiving.signal,
        onManifest: (arrived) => {
          if (!isCurrent() || !isOf(arrived, offer.project)) throw new Error('演出版本已更新')
          this.#unpin = media.pin(arrived.media.map(({ id }) => id))
        },
        onProgress: (progress) => {
          if (isCurrent()) this.#tell('receiving', message, progress)
        },
      })
      if (!isCurrent()) return
      this.#applying = offer
      const received = { ...summary(manifest), receivedBytes: offer.totalBytes }
      this.#tell('applying', '素材已校验，正在准备独立镜像。', received)
      const { project } = offer
      this.#events.content({ manifest, assets, project, originId: manifest.originId })
    } catch (error) {
      if (!isCurrent()) return
      const isFull = errorCode(error) === 'ENOSPC'
      this.#fail(isFull ? '本机剩余空间不足，接收已停止；当前播放继续。' : INCOMPLETE, offer)
    }
  }

  /** The page has made its mirror, or could not. */
  applied({
    revision,
    fingerprint,
    error,
  }: {
    revision: number
    fingerprint: string
    error?: boolean
  }): void {
    const offer = this.#applying
    const { authenticated, connection } = this.#session
    if (!offer || !authenticated || !this.isApplying(revision, fingerprint)) return
    if (!this.#session.accepts(offer.project)) return
    if (error) this.#fail('镜像准备未完成，当前播放继续；请重试接收。', offer)
    else {
      this.revision = revision
      this.#session.setReady(true, fingerprint)
      connection?.send({ type: 'content-applied', revision, fingerprint })
      this.#stopReceiving()
      this.#tell('ready', '镜像已就绪，后续音乐增删将自动同步。', this.state ?? offer)
    }
    if (this.#offer && this.#offer !== offer) this.#consider(this.#offer)
  }

  #fail(message: string, offer: Offer): void {
    this.#stopReceiving()
    this.#tell('failed', message, offer)
  }

  #tell(state: SyncContentState['state'], message: string, about: SyncContentSummary): void {
    const { revision, fingerprint, name, trackCount, totalBytes, receivedBytes } = about
    const facts = { revision, fingerprint, name, trackCount, totalBytes, receivedBytes }
    this.state = { state, message, ...facts }
    this.#tools.changed()
  }

  #stopReceiving(): void {
    this.#receiving?.abort()
    this.#receiving = null
    this.#applying = null
    this.#unpin()
    this.#unpin = () => {}
  }
}

const isOf = ({ sourceId, originId }: SyncContentManifest, project: SyncProject) =>
  sourceId === project.sourceId && originId === project.originId

function offerOf(message: Readonly<Record<string, unknown>>): Offer | null {
  const { project, revision, fingerprint, ticket, name, trackCount, totalBytes } = message
  const isNamed = typeof name === 'string' && name.length <= 4096
  const isCounted = isCount(trackCount) && trackCount <= MAX_SYNC_CARDS
  if (!isRevision(revision) || !isFingerprint(fingerprint) || !isHex32(ticket)) return null
  if (!isNamed || !isCounted || !isCount(totalBytes) || totalBytes > MAX_MEDIA_BYTES) return null
  const facts = { revision, fingerprint, name, trackCount, totalBytes, receivedBytes: 0 }
  return { ...facts, project: project as SyncProject, ticket }
}
