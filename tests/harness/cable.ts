import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'

/** The network between two computers, in front of the port of one of them. */
export interface Cable {
  /** What the other computer connects to. */
  readonly address: string
  /** Every byte takes so long in each direction; a jitter adds up to as much again, each time another. */
  slow(ms: number, jitter?: number): void
  /** Nothing gets through any more, and neither end notices. */
  pull(): void
  /** What was held back arrives now. */
  plugIn(): void
  /** Somebody changes one letter of whatever passes next. */
  forge(): void
  /** Ends all connections at once. */
  cut(): void
  /** All that has passed, as somebody else in the network would have read it. */
  readonly heard: readonly Buffer[]
  end(): void
}

/**
 * Lays a cable to a port of this computer at its address `to`, where it ends at the address `from`. A lost packet is
 * a delay here, as it is to every connection. `wait` is the clock by which that passes.
 */
export async function layCable(
  port: number,
  from = '127.0.0.1',
  to = '127.0.0.1',
  wait = (ms: number, run: () => void): unknown => setTimeout(run, ms),
): Promise<Cable> {
  const sockets = new Set<Socket>()
  const heard: Buffer[] = []
  let delay = { ms: 0, jitter: 0 }
  let plugged: Promise<void> = Promise.resolve()
  let plugIn = () => {}
  let forging = false

  const carry = (source: Socket, target: Socket) => {
    let last: Promise<unknown> = Promise.resolve()
    /** In the order of their coming, however long each takes. */
    const afterWay = (deliver: () => void) => {
      const { ms, jitter } = delay
      const way = ms + Math.random() * jitter
      const arrives = way > 0 ? new Promise<void>((resolve) => void wait(way, resolve)) : null
      last = Promise.all([last, arrives]).then(() => plugged.then(deliver))
    }
    source.on('data', (bytes: Buffer) => {
      heard.push(bytes)
      if (forging) bytes[bytes.length >> 1]! ^= 1
      forging = false
      afterWay(() => void (target.destroyed || target.write(bytes)))
    })
    // What is still on its way arrives.
    source.on('close', () => afterWay(() => target.destroySoon()))
    source.on('error', () => {})
  }
  const relay = createServer((near) => {
    const far = connect({ port, host: to, localAddress: from })
    for (const socket of [near, far]) {
      socket.setNoDelay(true)
      sockets.add(socket)
      socket.on('close', () => sockets.delete(socket))
    }
    carry(near, far)
    carry(far, near)
  })
  relay.listen(0, '127.0.0.1')
  await once(relay, 'listening')
  const cut = () => {
    for (const socket of sockets) socket.destroy()
  }
  return {
    address: `127.0.0.1:${(relay.address() as AddressInfo).port}`,
    heard,
    slow(ms, jitter = 0) {
      delay = { ms, jitter }
    },
    pull() {
      for (const socket of sockets) socket.pause()
      plugged = new Promise((resolve) => {
        plugIn = () => {
          for (const socket of sockets) socket.resume()
          resolve()
        }
      })
    },
    plugIn: () => plugIn(),
    forge() {
      forging = true
    },
    cut,
    end() {
      plugIn()
      relay.close()
      cut()
    },
  }
}
