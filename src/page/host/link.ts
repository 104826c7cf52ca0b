import { CARRIER, FILE_PATHS, packArguments, unpack } from '#shared/host/messages'
import { type PageLink, refusalPrefix } from '#shared/host/page-link'
import type { Carrier } from './carrier'

/** What the Chromium host tells the link about itself. */
export interface LinkStart {
  platform: string
  arch: string
  arguments: string[]
  /** The name of the global function that reaches the host, and of the mark under which the link reports. */
  binding: string
  /** Address of the script that carries long messages past the page. */
  carrier: string
}

/** What the host calls in the page; only the host holds it. */
export interface LinkEnd {
  /** A long text comes in pieces, one right after the other. */
  receive(piece: string, isLast: boolean): void
  file(batch: number, index: number): object | undefined
}

type Handler = (...args: unknown[]) => void
interface Waiting {
  channel: string
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

/** Runs before any script of the page, and takes with it what would let those scripts reach the host. */
export function createLink(start: LinkStart, carry: (address: string) => Carrier): PageLink {
  const globals = globalThis as unknown as Record<string, (text: string) => void>
  const call = globals[start.binding]!
  delete globals[start.binding]

  const waiting = new Map<number, Waiting>()
  const handlers = new Map<string, Set<Handler>>()
  const batches = new Map<number, readonly object[]>()
  let nextId = 1

  const carried = new Set<string>()
  let carrier: Carrier | undefined
  /** The host trusts no other worker, whoever has learnt the address. */
  const announceCarrier = () => {
    const word = crypto.randomUUID()
    call(packArguments([0, CARRIER], [word]))
    return carry(`${start.carrier}?${word}`)
  }
  /** A channel that had one long message keeps that way, so that its messages stay in order. */
  const post = (channel: string, text: string) => {
    if (text.length > LONG || carried.has(channel)) {
      carried.add(channel)
      carrier ??= announceCarrier()
      carrier.send(text)
    } else call(text)
  }

  const request = (channel: string, args: readonly unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      const id = nextId++
      const text = packArguments([id, channel], args)
      waiting.set(id, { channel, resolve, reject })
      post(channel, text)
    })

  const answer = (id: number, refused: boolean, value: unknown) => {
    const asked = waiting.get(id)
    waiting.delete(id)
    if (refused) asked?.reject(new Error(refusalPrefix(asked.channel) + value))
    else asked?.resolve(value)
  }

  const pieces: string[] = []
  const end: LinkEnd = {
    receive(piece, isLast) {
      pieces.push(piece)
      if (!isLast) return
      const { words, value } = unpack(pieces.splice(0).join(''))
      const [kind, name] = words as [string, string]
      if (kind !== 'event') return answer(Number(name), kind === 'refused', value)
      for (const handler of [...(handlers.get(name) ?? [])]) {
        try {
          handler(...(value as unknown[]))
        } catch (error) {
          reportError(error)
        }
      }
    },
    file: (batch, index) => batches.get(batch)?.[index],
  }
  // The host hears what is written to the console, objects included: this gives it the link's other end.
  console.debug(start.binding, end)

  return Object.freeze({
    platform: start.platform,
    arch: start.arch,
    arguments: Object.freeze(start.arguments),
    request: (channel: string, ...args: unknown[]) => request(channel, args),
    message: (channel: string, ...args: unknown[]) => post(channel, packArguments([0, channel], args)),
    on(channel: string, handler: Handler) {
      const all = handlers.get(channel) ?? new Set()
      handlers.set(channel, all)
      const own: Handler = (...args) => handler(...args)
      all.add(own)
      return () => all.delete(own)
    },
    async pathsOf(files: readonly object[]) {
      const batch = nextId++
      batches.set(batch, files)
      try {
        return (await request(FILE_PATHS, [batch, files.length])) as string[]
      } finally {
        batches.delete(batch)
      }
    },
  })
}

/** Sent straight through its binding, a text of this length holds the page up for about 2 ms. */
const LONG = 16_384
