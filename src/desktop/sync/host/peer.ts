import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'
import type { SyncFrame } from '#shared/sync/frames'
import type { SyncPeer, SyncProject } from '#shared/sync/records'
import type { SyncClock } from '../clock'
import { remoteAddress } from '../wire/addresses'
import { closeSoon } from '../wire/close-soon'
import type { HostMessage } from '../wire/messages'
import type { Introduction } from './pairing'

/** Milliseconds without a word from a follower, after which nobody waits for it any more. */
const SLOW_MS = 2000

/** A version of the host's show, as followers have it. */
export interface ContentVersion {
  /** Null for a show of the follower's own, while nobody has told it that this is the host's. */
  readonly identity: string | null
  readonly revision: number
  readonly fingerprint: string
}

/** A follower that has proved itself. */
export class Peer {
  readonly facts: SyncPeer
  readonly socket: Socket
  readonly address: string
  readonly key: Buffer
  /** The show that it follows, for the whole session. */
  readonly project: SyncProject
  held: ContentVersion
  /** Later ones that it may have at any moment: the last that it fetched, and the one before, of which it may say so late. */
  fetched: readonly ContentVersion[] = []
  /** It takes frames about what it has. */
  isLed = false
  /** It lacks music of the show as that is now. */
  pending = false
  /** The content that it was offered last. */
  offered = 0
  /** The newest settings that it has taken over, and the newest of which it got a part. */
  settings = 0
  settingsSent = 0
  /** Steady milliseconds. */
  lastPing: number
  readonly #connection: WebSocket
  readonly #channel: Introduction['channel']
  readonly #clock: SyncClock

  constructor(
    connection: WebSocket,
    clock: SyncClock,
    { channel, key, fingerprint, ...introduction }: Introduction,
    given: { name: string; socket: Socket; project: SyncProject },
  ) {
    this.#connection = connection
    this.#channel = channel
    this.#clock = clock
    this.key = key
    this.socket = given.socket
    this.address = remoteAddress(given.socket)
    this.project = given.project
    this.facts = { name: given.name, capabilities: introduction.capabilities }
    this.held = { identity: null, revision: 0, fingerprint }
    this.lastPing = clock.steady()
  }

  /** Its cable may be out. */
  get isSlow(): boolean {
    return this.#clock.steady() - this.lastPing > SLOW_MS
  }

  /** Whether a frame is about what it has. */
  takes({ fingerprint, contentRevision = 0 }: SyncFrame): boolean {
    return this.isLed && this.held.revision === contentRevision && this.held.fingerprint === fingerprint
  }

  get connected(): boolean {
    return this.#connection.readyState === this.#connection.OPEN
  }

  send(message: HostMessage): boolean {
    return this.#channel.send(message)
  }

  sendFrame(text: string): boolean {
    return this.#channel.sendFrame(text)
  }

  close(reason?: string): void {
    closeSoon(this.#connection, this.#clock, 1000, reason)
  }

  /** Tells it that the session is over. Resolves when it has heard so, or doesn't answer. */
  dismiss(): Promise<void> {
    this.send({ type: 'ended' })
    this.close()
    return new Promise((resolve) => this.#connection.once('close', () => resolve()))
  }

  /** Its computer is asleep, or the cable is out: there is nobody to say goodbye to. */
  drop(): void {
    this.#connection.terminate()
  }
}
