import type { WebSocket } from 'ws'
import type { Scope } from '#shared/scope'
import type { SyncContentManifest, SyncContentSnapshot, SyncContentState } from '#shared/sync/content'
import { mediaIds, summary } from '#shared/sync/content'
import type { SyncProject } from '#shared/sync/records'
import { createManifest } from '../content/manifest'
import { LostFiles } from '../content/media'
import { createPace } from '../content/pace'
import { serveContent } from '../content/serve'
import type { SyncTools } from '../tools'
import { nonce } from './pairing'
import type { ContentVersion, Peer } from './peer'
import type { Refusal, Route } from './server'

const TICKET_MS = 10 * 60_000
const MAX_TRANSFERS = 8
const CONTENT_PATH = '/sync-content/'
const CAPABILITY = 'show-content-transfer-v1'
const GOES_ON = 'content-overlap-v1'

/** Lets one follower fetch the show once. */
interface Ticket {
  readonly id: string
  readonly peer: Peer
  readonly revision: number
  /** Steady milliseconds. */
  readonly expires: number
  opened: boolean
}

export interface ContentHost {
  readonly scope: Scope
  readonly project: SyncProject
  /** Followers of the show that is open now. */
  active(): readonly Peer[]
}

/** The show with its music as followers can have it. */
export class HostContent {
  /** Rises whenever followers need other music, or the host opens another show. */
  revision = 0
  /** What it was when the present show was opened. */
  #opened = 0
  #manifest: SyncContentManifest | null = null
  /** Which cards the show consists of; settings don't count. */
  #identity: string | null = null
  /** Files that the page has described and that are gone: it describes the show without them next. */
  lost: readonly string[] = []
  /** The page's last description could not be used, so there is nothing to wait for. */
  #failed = false
  #builds = 0
  readonly #tickets = new Set<Ticket>()
  readonly #transfers = new Map<Peer, WebSocket>()
  readonly #tools: SyncTools
  readonly #host: ContentHost
  readonly #pace
  #unpin = () => {}

  constructor(tools: SyncTools, host: ContentHost) {
    this.#tools = tools
    this.#host = host
    this.#pace = createPace(tools.clock)
    host.scope.add(() => {
      this.#unpin()
      this.#endTransfers()
    })
  }

  get fingerprint(): string | null {
    return this.#manifest?.fingerprint ?? null
  }

  state(): SyncContentState | null {
    if (!this.#manifest) return null
    return { state: 'ready', message: '演出内容已准备，可通过局域网发送镜像。', ...summary(this.#manifest) }
  }

  /** Takes the page's description of the show; answers its name and fingerprint unless a newer one has come. */
  async set(snapshot: SyncContentSnapshot): Promise<{ fingerprint: string; name: string } | null> {
    this.#builds += 1
    const build = this.#builds
    const isCurrent = () => build === this.#builds && !this.#host.scope.ended
    const identity = identityOf(snapshot)
    const revision = Math.max(1, this.revision + (identity === this.#identity ? 0 : 1))
    const { originId, media } = this.#tools
    this.lost = []
    let manifest: SyncContentManifest
    try {
      manifest = await createManifest({ ...snapshot, originId }, media, revision, this.#manifest?.media)
    } catch (error) {
      if (!isCurrent()) return null
      if (error instanceof LostFiles && error.ids.length < mediaIds(snapshot).length) {
        this.lost = error.ids
        return null
      }
      this.#giveUp()
      throw error
    }
    if (!isCurrent()) return null
    const unpin = media.pin(manifest.media.map(({ id }) => id))
    this.#unpin()
    this.#unpin = unpin
    this.#manifest = manifest
    this.#identity = identity
    this.#failed = false
    this.revision = revision
    for (const peer of this.#host.active()) this.#bringUpToDate(peer)
    return { fingerprint: manifest.fingerprint, name: manifest.config.name }
  }

  /** Another show is open: whoever followed the last one needs what it has then, and nobody this. */
  showChanged(): void {
    this.#builds += 1
    this.revision += 1
    this.#opened = this.revision
    this.#failed = false
    this.#endTransfers()
  }

  /** Whether a follower that lacks the music can be helped, now or as soon as the show is described. */
  canHelp(capabilities: readonly string[]): boolean {
    return !this.#failed && capabilities.includes(CAPABILITY)
  }

  /** A new follower: either it has the music, or it is offered it. */
  welcome(peer: Peer): void {
    if (peer.pending) this.offer(peer, false)
    else if (this.#manifest) peer.held = this.#version
  }

  offer(peer: Peer, automatic: boolean): void {
    const manifest = this.#manifest
    const { project } = this.#host
    if (!manifest || manifest.sourceId !== project.sourceId) return
    const hasLoose = manifest.config.tracks.some(({ category }) => category === -1)
    if (hasLoose && !peer.facts.capabilities.includes('track-cue-data-v1')) {
      const message = '主机演出含未分类卡片，请升级从机后重新同步；当前播放继续。'
      peer.send({ type: 'error', message })
      return
    }
    for (const ticket of this.#tickets) {
      if (ticket.peer === peer && !ticket.opened) this.#tickets.delete(ticket)
    }
    const ticket = nonce()
    const expires = this.#tools.clock.steady() + TICKET_MS
    this.#tickets.add({ id: ticket, peer, revision: this.revision, expires, opened: false })
    const offer = { type: 'content-offer', project, ticket, automatic, ...summary(manifest) } as const
    if (!peer.send(offer)) return
    peer.offered = this.revision
    if (!peer.facts.capabilities.includes(GOES_ON)) peer.isLed = false
  }

  /** The follower says that it has made its mirror, which may be of an earlier version by now. */
  applied(peer: Peer, { revision, fingerprint }: Readonly<Record<string, unknown>>): void {
    const version = peer.fetched.find(isSameAs({ revision, fingerprint }))
    if (!version) return
    // Another show was opened meanwhile, so it waits until it is told to go on.
    if (version.revision < this.#opened) this.#hold(peer, version)
    else this.#lead(peer, version)
    this.#tools.changed()
  }

  /** The follower lacks this version, whatever was known of it, and may say what it has. */
  retry(peer: Peer, message: Readonly<Record<string, unknown>>): void {
    if (!peer.facts.capabilities.includes(CAPABILITY)) return
    const version = [peer.held, ...peer.fetched].find(isSameAs(message))
    peer.pending = true
    if (version) {
      this.#hold(peer, version)
      peer.isLed = false
      peer.offered = 0
      this.#bringUpToDate(peer)
    } else this.offer(peer, true)
  }

  /** The follower has gone. */
  forget(peer: Peer): void {
    for (const ticket of this.#tickets) if (ticket.peer === peer) this.#tickets.delete(ticket)
    this.#transfers.get(peer)?.terminate()
  }

  /** The address of the service at which a ticket is taken. */
  route(path: string, admit: (connection: WebSocket) => void): Route | null {
    if (!path.startsWith(CONTENT_PATH)) return null
    const id = path.slice(CONTENT_PATH.length)
    const ticket = [...this.#tickets].find((known) => known.id === id)
    return {
      refuses: (address) => this.#refuses(ticket, address),
      accept: (connection) => {
        admit(connection)
        if (ticket) this.#serve(connection, ticket)
      },
    }
  }

  #refuses(ticket: Ticket | undefined, address: string): Refusal | null {
    if (!ticket || ticket.opened || ticket.revision !== this.revision) return 403
    const { peer, expires } = ticket
    const isIn = peer.connected && peer.address === address && expires > this.#tools.clock.steady()
    const hasPlace = this.#transfers.has(peer) || this.#transfers.size < MAX_TRANSFERS
    return isIn && hasPlace ? null : 403
  }

  #serve(connection: WebSocket, ticket: Ticket): void {
    const { peer, id } = ticket
    ticket.opened = true
    // Of an earlier offer, whose end may not have been heard yet.
    this.#transfers.get(peer)?.terminate()
    this.#transfers.set(peer, connection)
    peer.fetched = [...peer.fetched.slice(-1), this.#version]
    connection.on('close', () => {
      this.#tickets.delete(ticket)
      if (this.#transfers.get(peer) === connection) this.#transfers.delete(peer)
    })
    // The newest description, whatever has been set since the offer: its music is the same.
    const manifest = this.#manifest as SyncContentManifest
    serveContent(connection, {
      key: peer.key,
      ticket: id,
      manifest,
      media: this.#tools.media,
      pace: this.#pace,
    })
  }

  /** Lets a follower go on, or offers it what it lacks. One that has been offered this music already is left alone. */
  #bringUpToDate(peer: Peer): void {
    const { facts, held, pending, offered, fetched, isLed } = peer
    if ((pending ? offered : held.revision) === this.revision) return
    const canFetch = facts.capabilities.includes(CAPABILITY)
    const isSame = !canFetch || held.identity === null || held.identity === this.#identity
    const hasIt = isSame && held.fingerprint === this.fingerprint
    if (hasIt && !pending) peer.held = this.#version
    else if (hasIt && !(isLed && fetched.length > 0) && facts.capabilities.includes('project-binding-v1')) {
      this.#resume(peer, this.#version)
    } else if (canFetch) {
      const isNew = held.identity === null
      peer.pending = true
      // Another show was open. Until this one is there, it goes on with what it had.
      if (!isLed && !isNew && facts.capabilities.includes(GOES_ON)) this.#resume(peer, held)
      this.offer(peer, !(isNew && pending && offered === 0))
    } else this.#turnAway(peer)
  }

  get #version(): ContentVersion {
    return { identity: this.#identity, revision: this.revision, fingerprint: this.fingerprint ?? '' }
  }

  #hold(peer: Peer, version: ContentVersion): void {
    peer.held = version
    peer.fetched = peer.fetched.filter(({ revision }) => revision > version.revision)
  }

  /** It takes frames about this version, once it has all settings of it anew. */
  #lead(peer: Peer, version: ContentVersion): void {
    this.#hold(peer, version)
    peer.isLed = true
    peer.pending = version.revision !== this.revision
    peer.settings = 0
    peer.settingsSent = 0
  }

  #resume(peer: Peer, version: ContentVersion): void {
    this.#lead(peer, version)
    const { revision, fingerprint } = version
    const { project } = this.#host
    peer.send({ type: 'project-ready', project, contentRevision: revision, fingerprint })
  }

  #turnAway(peer: Peer): void {
    peer.send({ type: 'error', message: 'mismatch' })
    peer.close('CONTENT_UPDATE_REQUIRES_UPGRADE')
  }

  /** Nobody can be sent the show, so those who waited for it learn why they can't follow. */
  #giveUp(): void {
    if (this.#manifest) return
    this.#failed = true
    for (const peer of this.#host.active()) if (peer.pending) this.#turnAway(peer)
  }

  #endTransfers(): void {
    this.#tickets.clear()
    for (const connection of this.#transfers.values()) connection.terminate()
  }
}

const isSameAs =
  ({ revision, fingerprint }: Readonly<Record<string, unknown>>) =>
  (version: ContentVersion) =>
    version.revision === revision && version.fingerprint === fingerprint

/** Changes with the cards and their music, never with their settings. */
const identityOf = ({ sourceId, tracks }: SyncContentSnapshot): string =>
  JSON.stringify([sourceId, tracks.map(({ key, originalMediaId }) => [key, originalMediaId ?? null])])
