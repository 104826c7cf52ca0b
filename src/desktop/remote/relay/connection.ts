import { type ClientOptions, WebSocket } from 'ws'
import { EXPIRED } from '#shared/remote/expired'
import type { ActionReply } from '#shared/remote/records'
import { cutText } from '#shared/text/cut'
import { failureText } from '#shared/text/failure-text'
import { isRecord } from '#shared/values'
import { sameSecret } from '../../lan/same-secret'
import { type CommandContext, MAX_REASON, type Power } from '../commands'
import type { Published } from '../published'
import { lyricsRevision } from '../revisions'
import { type Frame, isTime, MAX_FRAME, readFrame } from './frames'
import { RelayClock } from './relay-clock'
import { type Abilities, type Delivered, stateFrame } from './state-frames'
import { powerOf, tokenHashes } from './token-hashes'

const HANDSHAKE_MS = 21_000
const WATCH_EVERY_MS = 5000
const SILENCE_MS = 35_000
const WATCHED_FOR_MS = 3000
const FRAME_LIVES_MS = 3000

const SOCKET: ClientOptions & { closeTimeout: number } = {
  perMessageDeflate: false,
  maxPayload: MAX_FRAME,
  followRedirects: false,
  // A peer that is gone answers no farewell, and the next connection waits for this one's end.
  closeTimeout: 1000,
}

/** What the relay may do here: the same as the phones of the local network. */
export interface RelayDesk {
  readonly published: Published
  readonly roomSecret: string
  now(): number
  /** This computer has it at the moment. */
  hasAddress(address: string): boolean
  token(power: Power): string
  execute(command: unknown, power: Power, road: CommandContext): Promise<ActionReply>
  onWatching(): void
  onPollingClosely(): void
}

interface ConnectionEvents {
  onReady(): void
  /** The show is too large for the relay; told again with each change of it. */
  onFit(fits: boolean): void
  onClose(code: number): void
}

interface Session {
  readonly id: string
  readonly abilities: Abilities
}

/** One connection to the relay, from its first word to its end. Nothing of an earlier one acts or answers in it. */
export class RelayConnection {
  readonly #desk: RelayDesk
  readonly #events: ConnectionEvents
  readonly #socket: WebSocket
  readonly #clock: RelayClock
  readonly #handshake: NodeJS.Timeout
  readonly #watchdog: NodeJS.Timeout
  /** This computer's own end. */
  #from = ''
  #greetedAt: number | null = null
  #session: Session | null = null
  #lastInbound: number
  #delivered: Delivered = {}
  #tooLarge: Delivered | null = null
  #watchedUntil = 0
  #deliveredDisplayLyrics = ''

  constructor(address: string, desk: RelayDesk, events: ConnectionEvents) {
    this.#desk = desk
    this.#events = events
    this.#clock = new RelayClock(desk.now)
    this.#lastInbound = desk.now()
    const socket = new WebSocket(address, SOCKET)
    this.#socket = socket
    this.#handshake = setTimeout(() => this.close('handshake timeout'), HANDSHAKE_MS).unref()
    this.#watchdog = setInterval(() => this.#watch(), WATCH_EVERY_MS).unref()
    socket.on('upgrade', (response) => {
      this.#from = response.socket.localAddress ?? ''
    })
    socket.on('open', () => this.#greet())
    socket.on('message', (data, isBinary) => this.#receive(readFrame(data, isBinary)))
    // Its close follows and tells enough; the reason may name the room.
    socket.on('error', () => {})
    socket.on('close', (code) => {
      this.#end()
      events.onClose(code)
    })
  }

  get abilities(): Abilities | null {
    return this.#session?.abilities ?? null
  }

  close(reason: string, code = 1000): void {
    this.#session = null
    this.#socket.close(code, reason)
  }

  /** There is a new link: phones with the old one are turned away there at once. */
  rotate(): void {
    this.#watchedUntil = 0
    this.#deliveredDisplayLyrics = ''
    if (this.#session)
      this.#send({ type: 'rotate', session: this.#session.id, ...tokenHashes(this.#desk.token) })
    else if (this.#greetedAt !== null) this.close('phone key changed')
  }

  /** Brings the state of this moment over. */
  publish(): void {
    const { published } = this.#desk
    const session = this.#session
    if (!session || !published.hasState) return
    const { state, isFresh, stateAge } = published
    const { full, snapshot, delivers } = stateFrame(state, session.abilities, this.#delivered, isFresh)
    // Writing it again only to measure it would cost the music its time.
    if (full && isSameLibrary(this.#tooLarge, delivers)) return
    const frame = {
      type: 'state',
      session: session.id,
      full,
      ageMs: stateAge,
      sentAt: this.#clock.there(),
      snapshot,
    }
    const sent = this.#send(frame)
    if (sent === 'too large') {
      this.#tooLarge = delivers
      this.#events.onFit(false)
    } else if (sent) {
      this.#delivered = delivers
      if (this.#tooLarge) this.#events.onFit(true)
      this.#tooLarge = null
    }
  }

  /** Brings the picture of the stage display over, while a phone out there shows it. */
  publishMonitor(): void {
    const { published, now } = this.#desk
    const { picture, pictureAge } = published
    const session = this.#session
    if (!picture || !session?.abilities.monitor || now() >= this.#watchedUntil) return
    const { lyrics, ...rest } = picture
    const key = JSON.stringify([
      picture.trackId,
      picture.lyricsEnabled,
      lyricsRevision(picture.trackId, lyrics),
    ])
    const sent = this.#send({
      type: 'monitor',
      session: session.id,
      snapshot: key === this.#deliveredDisplayLyrics ? rest : picture,
      available: pictureAge < FRAME_LIVES_MS,
      ageMs: pictureAge,
      sentAt: this.#clock.there(),
    })
    if (sent === true) this.#deliveredDisplayLyrics = key
  }

  #greet(): void {
    this.#greetedAt = this.#desk.now()
    this.#send({
      type: 'hello',
      version: 2,
      noticeActions: true,
      stageAssistant: true,
      secret: this.#desk.roomSecret,
      ...tokenHashes(this.#desk.token),
    })
  }

  #watch(): void {
    if (Math.abs(this.#desk.now() - this.#lastInbound) > SILENCE_MS) this.close('heartbeat timeout')
    // The computer has moved to another network: nobody tells either end of the old connection.
    else if (this.#from && !this.#desk.hasAddress(this.#from)) this.close('network changed')
  }

  #end(): void {
    this.#session = null
    clearTimeout(this.#handshake)
    clearInterval(this.#watchdog)
  }

  #receive(frame: Frame | null): void {
    if (this.#socket.readyState !== WebSocket.OPEN) return
    this.#lastInbound = this.#desk.now()
    const session = this.#session
    if (!frame) this.close('invalid frame', 4002)
    else if (frame.type === 'ready') this.#begin(frame)
    else if (frame.type === 'ping' && isTime(frame.time)) this.#answerPing(frame.time)
    else if (session && frame.session === session.id) this.#hear(frame, session)
  }

  #hear(frame: Frame, session: Session): void {
    const { tokenHash, monitorTokenHash } = tokenHashes(this.#desk.token)
    if (frame.type === 'clock') this.#clock.correct(frame)
    if (frame.type === 'interaction' && sameSecret(frame.tokenHash, tokenHash)) this.#desk.onPollingClosely()
    if (frame.type === 'action' && typeof frame.requestId === 'string') {
      void this.#act(session, frame.requestId, frame)
    }
    const isDisplay = session.abilities.monitor && sameSecret(frame.monitorTokenHash, monitorTokenHash)
    if (frame.type === 'monitorInterest' && isDisplay) {
      this.#watchedUntil = this.#desk.now() + WATCHED_FOR_MS
      this.#desk.onWatching()
      this.publishMonitor()
    }
  }

  #begin({ session, time, monitor, noticeActions, stageAssistant }: Frame): void {
    const isFirst = this.#greetedAt !== null && !this.#session
    if (!isFirst || typeof session !== 'string' || session === '' || !isTime(time)) {
      this.close('authorization failed', 4003)
      return
    }
    clearTimeout(this.#handshake)
    this.#clock.set(time, this.#greetedAt!)
    this.#session = {
      id: session,
      abilities: {
        monitor: monitor === true,
        noticeActions: noticeActions === true,
        stageAssistant: stageAssistant === true,
      },
    }
    this.#events.onReady()
    this.publish()
  }

  #answerPing(time: number): void {
    const now = this.#desk.now()
    this.#send({ type: 'pong', echoTime: time, receivedAt: now, sentAt: now })
  }

  async #act(session: Session, requestId: string, frame: Frame): Promise<void> {
    const reply = await this.#carryOut(session, frame).catch((error) => ({
      ok: false as const,
      error: cutText(failureText(error), MAX_REASON) || '电脑未能执行指令',
    }))
    if (this.#session !== session) return
    const outcome = reply.ok ? { ok: true } : { ok: false, error: reply.error }
    this.#send({ type: 'ack', session: session.id, requestId, ...outcome })
  }

  async #carryOut(session: Session, frame: Frame): Promise<ActionReply> {
    const { tokenHash, action, expiresAt, issuedAt } = frame
    const present = () => powerOf(this.#desk.token, tokenHash, action, session.abilities)
    const power = present()
    if (!power) throw new Error('连接已失效，请重新扫码')
    const isIssuedBefore = !isTime(issuedAt) || (isTime(expiresAt) && issuedAt < expiresAt)
    if (!isTime(expiresAt) || !isIssuedBefore || expiresAt <= this.#clock.there()) throw new Error(EXPIRED)
    // Phones that come this way tell the moment of the tap by the relay's clock.
    const command =
      isRecord(action) && isTime(action.issuedAt)
        ? { ...action, issuedAt: this.#clock.toHere(action.issuedAt) }
        : action
    return this.#desk.execute(command, power, {
      expiresAt: this.#clock.toHere(expiresAt),
      isCurrent: () => this.#session === session && present() === power,
    })
  }

  /** Whether it went out. */
  #send(frame: object): boolean | 'too large' {
    if (this.#socket.readyState !== WebSocket.OPEN) return false
    const text = JSON.stringify(frame)
    if (Buffer.byteLength(text) > MAX_FRAME) return 'too large'
    if (this.#socket.bufferedAmount > MAX_FRAME) {
      this.close('backpressure', 4013)
      return false
    }
    this.#socket.send(text)
    return true
  }
}

const isSameLibrary = (one: Delivered | null, other: Delivered) =>
  one !== null && one.tracks === other.tracks && one.textCuesRevision === other.textCuesRevision
