import { Buffer } from 'node:buffer'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import type { Stop } from '#shared/scope'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Parameters<Name extends keyof Commands> = Commands[Name]['paramsType']

/** One attached target of the browser, or the browser itself. */
export interface Session {
  readonly id: string | undefined
  /** Rejects with the browser's words when it refuses, and with `ClosedError` when the target has gone. */
  call<Name extends keyof Commands>(
    method: Name,
    ...parameters: Parameters<Name>
  ): Promise<Commands[Name]['returnType']>
  on<Name extends keyof Events>(method: Name, handler: (event: Events[Name][0]) => void): Stop
}

export class ClosedError extends Error {
  override name = 'ClosedError'
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface Waiting {
  sessionId: string | undefined
  resolve: (result: never) => void
  reject: (error: Error) => void
}

/** The debugging pipe: JSON messages, each ended by a zero byte. */
export class Connection {
  readonly browser: Session
  #output: Writable
  #report: (message: string, error: unknown) => void
  #nextId = 1
  #waiting = new Map<number, Waiting>()
  #handlers = new Map<string, Set<(event: never) => void>>()
  #closed = false

  constructor(input: Readable, output: Writable, report: (message: string, error: unknown) => void) {
    this.#output = output
    this.#report = report
    this.browser = this.session(undefined)
    const parts: Buffer[] = []
    input.on('data', (chunk: Buffer) => {
      let start = 0
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        parts.push(chunk.subarray(start, end))
        this.#receive(Buffer.concat(parts.splice(0)).toString('utf8'))
        start = end + 1
      }
      if (start < chunk.length) parts.push(chunk.subarray(start))
    })
    // Both ends break when the browser ends; `close` follows from there.
    input.on('error', () => {})
    output.on('error', () => {})
  }

  session(id: string | undefined): Session {
    return {
      id,
      call: (method, ...[parameters]) => this.#call(id, method, parameters) as never,
      on: (method, handler) => {
        const key = `${id} ${method}`
        const handlers = this.#handlers.get(key) ?? new Set()
        this.#handlers.set(key, handlers)
        handlers.add(handler as never)
        return () => handlers.delete(handler as never)
      },
    }
  }

  /** Everything that waits on this session fails, and its handlers go. */
  forget(session: Session): void {
    for (const key of [...this.#handlers.keys()]) {
      if (key.startsWith(`${session.id} `)) this.#handlers.delete(key)
    }
    this.#failWaiting((waiting) => waiting.sessionId === session.id)
  }

  close(): void {
    this.#closed = true
    this.#handlers.clear()
    this.#failWaiting(() => true)
  }

  #failWaiting(matches: (waiting: Waiting) => boolean): void {
    for (const [id, waiting] of [...this.#waiting]) {
      if (!matches(waiting)) continue
      this.#waiting.delete(id)
      waiting.reject(new ClosedError('The page or the browser has gone'))
    }
  }

  #call(sessionId: string | undefined, method: string, params: unknown): Promise<unknown> {
    if (this.#closed) return Promise.reject(new ClosedError('The browser has gone'))
    const id = this.#nextId++
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { sessionId, resolve, reject })
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  #receive(text: string): void {
    const message: Message = JSON.parse(text)
    if (message.id !== undefined) {
      const waiting = this.#waiting.get(message.id)
      this.#waiting.delete(message.id)
      if (message.error) waiting?.reject(new Error(message.error.message))
      else waiting?.resolve(message.result as never)
      return
    }
    for (const handler of [...(this.#handlers.get(`${message.sessionId} ${message.method}`) ?? [])]) {
      try {
        handler(message.params as never)
      } catch (error) {
        this.#report(`Browser event "${message.method}" failed`, error)
      }
    }
  }
}
