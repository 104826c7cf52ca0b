import { CARRIER, FILE_PATHS, pack, packArguments, unpack } from '#shared/host/messages'
import { cutText } from '#shared/text/cut'
import { thrownText } from '#shared/text/failure-text'
import type { Asker, HostBridge, PageId } from '../../host'
import type { Session } from '../browser/connection'
import type { Scripts } from '../scripts'
import type { Documents } from './documents'

/** Holds the page up for a few milliseconds. */
const PIECE_LENGTH = 32 * 1024

type RequestHandler = Parameters<HostBridge['handle']>[1]
type MessageHandler = Parameters<HostBridge['listen']>[1]

/** Who answers on which channel; one for all windows. */
export class Channels implements HostBridge {
  readonly requests = new Map<string, RequestHandler>()
  readonly messages = new Map<string, MessageHandler>()

  handle(channel: string, handler: RequestHandler): void {
    this.requests.set(channel, handler)
  }

  listen(channel: string, handler: MessageHandler): void {
    this.messages.set(channel, handler)
  }
}

interface BridgeEndParts {
  session: Session
  page: PageId
  documents: Documents
  channels: Channels
  scripts: Scripts
  report: (message: string, error: unknown) => void
}

/** The host's end of one page's bridge. The page's end is known by a handle that its scripts can't reach. */
export class BridgeEnd {
  #parts: BridgeEndParts
  /** The link of the present document. */
  #link: string | null = null
  /** The word by which the next worker is known as the carrier. */
  #carrier: string | null = null

  constructor(parts: BridgeEndParts) {
    this.#parts = parts
    const { session, documents, scripts } = parts
    session.on('Runtime.executionContextsCleared', () => {
      this.#link = null
    })
    session.on('Runtime.consoleAPICalled', ({ type, args, executionContextId }) => {
      if (type !== 'debug' || args[0]?.value !== scripts.linkBinding || this.#link) return
      if (documents.frameOf(executionContextId)?.top) this.#link = args[1]?.objectId ?? null
    })
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== scripts.linkBinding) return
      const frame = documents.frameOf(executionContextId)
      this.#receive(payload, { topFrame: frame?.top ?? false, address: frame?.address ?? '' })
    })
  }

  /** Takes in the worker that carries long messages, which the link has announced; others get nothing. */
  addWorker(session: Session, address: string): void {
    const { scripts } = this.#parts
    if (!this.#carrier || !address.endsWith(`${scripts.carrierPath}?${this.#carrier}`)) return
    this.#carrier = null
    session.on('Runtime.bindingCalled', ({ payload }) => this.#receive(payload, { topFrame: true, address }))
    session.call('Runtime.enable').catch(() => {})
    session.call('Runtime.addBinding', { name: scripts.linkBinding }).catch(() => {})
  }

  send(channel: string, args: readonly unknown[]): void {
    this.#post(this.#link, packArguments(['event', channel], args))
  }

  #receive(text: string, frame: { topFrame: boolean; address: string }): void {
    const asker: Asker = { page: this.#parts.page, ...frame }
    const { words, value } = unpack(text)
    const [id, channel] = words as [string, string]
    const args = value as unknown[]
    if (channel === CARRIER) this.#carrier = String(args[0])
    else if (id === '0') this.#hear(asker, channel, args)
    else void this.#answer(asker, id, channel, args)
  }

  #hear(asker: Asker, channel: string, args: unknown[]): void {
    try {
      this.#parts.channels.messages.get(channel)?.(asker, ...args)
    } catch (error) {
      this.#parts.report(`The message "${channel}" failed`, error)
    }
  }

  async #answer(asker: Asker, id: string, channel: string, args: unknown[]): Promise<void> {
    const link = this.#link
    try {
      const value = await this.#ask(asker, channel, args)
      this.#post(link, pack(['answer', id], value))
    } catch (error) {
      this.#post(link, pack(['refused', id], thrownText(error)))
    }
  }

  #ask(asker: Asker, channel: string, args: unknown[]): unknown {
    if (channel === FILE_PATHS) return this.#filePaths(args[0] as number, args[1] as number)
    const handler = this.#parts.channels.requests.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return handler(asker, ...args)
  }

  /** In pieces, since a long text would hold the page up for as long as it takes to arrive. */
  #post(link: string | null, text: string): void {
    if (!link) return
    for (let rest = text; rest !== ''; ) {
      const piece = cutText(rest, PIECE_LENGTH)
      rest = rest.slice(piece.length)
      this.#parts.session
        .call('Runtime.callFunctionOn', {
          objectId: link,
          functionDeclaration: 'function (piece, isLast) { this.receive(piece, isLast) }',
          arguments: [{ value: piece }, { value: rest === '' }],
          silent: true,
        })
        // The document has gone meanwhile.
        .catch(() => {})
    }
  }

  /** The page's end keeps the files of a batch at hand while they are looked up here. */
  async #filePaths(batch: number, count: number): Promise<string[]> {
    const link = this.#link
    if (!link) return []
    return Promise.all(Array.from({ length: count }, (_, index) => this.#filePath(link, batch, index)))
  }

  async #filePath(link: string, batch: number, index: number): Promise<string> {
    const { session } = this.#parts
    const { result } = await session.call('Runtime.callFunctionOn', {
      objectId: link,
      functionDeclaration: 'function (batch, index) { return this.file(batch, index) }',
      arguments: [{ value: batch }, { value: index }],
    })
    if (!result.objectId) return ''
    try {
      return (await session.call('DOM.getFileInfo', { objectId: result.objectId })).path
    } catch {
      return ''
    } finally {
      session.call('Runtime.releaseObject', { objectId: result.objectId }).catch(() => {})
    }
  }
}
