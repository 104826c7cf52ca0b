import { NO_NETWORK } from '#shared/songs/bridge'
import type { SongInvitation, SongMode, SongTransferState } from '#shared/songs/records'
import { type NetworkOptions, ProRemoteNetwork } from '../lan/addresses/network'
import type { OpenServer } from '../lan/server'
import { SerialQueue } from '../storage/serial-queue'
import { SongInbox, type SongInboxOptions } from './inbox/inbox'
import { openEntrance } from './phones/entrance'
import { type PageFile, readPage } from './phones/pages'
import { Peers } from './phones/peers'
import { type SharedSongFile, SongTransferSession } from './session'

const LIFETIME_MS = 30 * 60_000
const MODES: readonly SongMode[] = ['receive', 'share']
const MAX_SONGS = 64
export const WRONG_COUNT = '一次请选择 1 至 64 首音乐'

export const isSongCount = (count: number): boolean => count >= 1 && count <= MAX_SONGS

export interface SongTransferOptions extends Omit<SongInboxOptions, 'onChange'> {
  /** Holds the built page for phones. */
  readonly pageFolder: string
  readonly onChange?: (state: SongTransferState) => void
  /** Whether a session of this mode may open; without a mode, whether phones are answered at all. */
  readonly allowed?: (mode?: SongMode) => boolean
  readonly network?: Omit<NetworkOptions, 'onChange'>
  readonly ttl?: number
}

/** The computer's address in the network, and what stands behind it, while a session is open. */
interface Entrance {
  readonly network: ProRemoteNetwork
  addresses: readonly string[]
  /** Absent until phones are let in. */
  server?: OpenServer
}

/** Lets phones send songs into the inbox and fetch those that the operator shares, while he keeps a session open. */
export class SongTransfer {
  readonly inbox: SongInbox
  readonly #options: SongTransferOptions
  readonly #sessions: Record<SongMode, SongTransferSession | null> = { receive: null, share: null }
  /** Opens and stops run one after the other, so that nobody meets a server that is closing. */
  readonly #queue = new SerialQueue()
  #entrance: Entrance | null = null
  #revision = 0

  constructor(options: SongTransferOptions) {
    this.#options = options
    this.inbox = new SongInbox({ ...options, onChange: () => this.#changed() })
  }

  /** An open invitation to send songs stays as it is; a new share ends the one before. */
  open(
    mode: SongMode,
    prepareFiles: () => Promise<readonly SharedSongFile[]> = async () => [],
  ): Promise<SongTransferState> {
    return this.#queue.run(async () => {
      this.#requireAllowed(mode)
      if (mode === 'receive' && this.#sessions.receive) {
        await this.#listen()
        return this.snapshot()
      }
      await this.inbox.load()
      this.#revoke(mode)
      try {
        const files = await prepareFiles()
        if (mode === 'share' && !isSongCount(files.length)) throw new Error(WRONG_COUNT)
        await this.#listen()
        this.#requireAllowed(mode)
        const session = new SongTransferSession(files, this.#options.ttl ?? LIFETIME_MS, () => {
          if (this.#sessions[mode] === session) void this.stop(mode)
        })
        this.#sessions[mode] = session
      } catch (error) {
        await this.#closeIfIdle()
        this.#changed()
        throw error
      }
      this.#changed()
      return this.status()
    })
  }

  /** Cuts phones off at once, also while an open still waits for its files; without a mode all of them. */
  stop(mode?: SongMode): Promise<SongTransferState> {
    const revoke = () => (mode ? [mode] : MODES).forEach((one) => void this.#revoke(one))
    revoke()
    return this.#queue.run(async () => {
      revoke()
      if (this.#entrance) {
        await this.#closeIfIdle()
        this.#changed()
      }
      return this.status()
    })
  }

  status(): SongTransferState {
    this.#entrance?.network.refresh()
    return this.snapshot()
  }

  snapshot(): SongTransferState {
    return {
      revision: this.#revision,
      inbox: this.inbox.list(),
      extracting: this.inbox.extractingCount(),
      receive: this.#invitation('receive'),
      share: this.#invitation('share'),
    }
  }

  /** The music that phones may be fetching. */
  pinnedIds(): string[] {
    return this.#sessions.share?.files.map(({ mediaId }) => mediaId) ?? []
  }

  #invitation(mode: SongMode): SongInvitation | null {
    const session = this.#sessions[mode]
    const { server, addresses = [] } = this.#entrance ?? {}
    if (!session || !server) return null
    const { key, expiresAt, files } = session
    return {
      // No browser sends what stands behind "#": the key reaches the page alone.
      urls: addresses.map((address) => `http://${address}:${server.port}/#${mode}=${key}`),
      expiresAt,
      files: files.map(({ name, size }) => ({ name, size })),
    }
  }

  #requireAllowed(mode: SongMode): void {
    if (this.#options.allowed?.(mode) === false) throw new Error('当前无法开启传歌')
  }

  #changed(): void {
    this.#revision += 1
    this.#options.onChange?.(this.snapshot())
  }

  #revoke(mode: SongMode): void {
    this.#sessions[mode]?.end()
    this.#sessions[mode] = null
  }

  async #listen(): Promise<void> {
    if (this.#entrance) this.#entrance.network.refresh(true)
    else this.#entrance = this.#enterNetwork()
    const entrance = this.#entrance
    if (entrance.addresses.length === 0) throw new Error(NO_NETWORK)
    if (entrance.server) return
    const page = await readPage(this.#options.pageFolder)
    entrance.server = await openEntrance(this.#deskWith(page, entrance))
  }

  #enterNetwork(): Entrance {
    const network = new ProRemoteNetwork({
      ...this.#options.network,
      onChange: (addresses) => {
        entrance.addresses = addresses
        if (entrance.server) this.#changed()
      },
    })
    const entrance: Entrance = { network, addresses: [] }
    network.start()
    return entrance
  }

  #deskWith(page: ReadonlyMap<string, PageFile>, { network }: Entrance) {
    const { types, videoTypes, allowed, isPlaying = () => false } = this.#options
    return {
      page,
      peers: new Peers(),
      inbox: this.inbox,
      kinds: { extensions: [...types], videoExtensions: [...videoTypes] },
      session: (mode: SongMode) => this.#sessions[mode],
      allowed: () => allowed?.() !== false,
      isPlaying,
      entries: () => network.entries,
    }
  }

  /** Resolves once every transfer has let go of its files. */
  async #closeIfIdle(): Promise<void> {
    if (MODES.some((mode) => this.#sessions[mode])) return
    const entrance = this.#entrance
    this.#entrance = null
    entrance?.network.stop()
    await entrance?.server?.close()
  }
}
