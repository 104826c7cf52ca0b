import type { WebSocket } from 'ws'

const MAX_HANDSHAKE_CHARS = 4096

/**
 * The messages of a connection. During the pairing each has to be waited for, and is short: whatever comes
 * unasked is a failure, as is whatever its taker throws.
 */
export class Incoming {
  #take: ((text: string) => void) | null = null
  #isPairing = true

  constructor(connection: WebSocket, failed: (error: unknown) => void, passes: () => boolean = () => true) {
    connection.on('message', (data) => {
      if (!passes()) return connection.terminate()
      const text = String(data)
      try {
        if (!this.#take) throw new Error('Handshake state')
        if (this.#isPairing && text.length > MAX_HANDSHAKE_CHARS) throw new Error('Handshake size')
        this.#take(text)
      } catch (error) {
        failed(error)
      }
    })
  }

  next(): Promise<string> {
    return new Promise((resolve) => {
      this.#take = (text) => {
        this.#take = null
        resolve(text)
      }
    })
  }

  /** The pairing is over: from now on all messages go here. */
  handle(take: (text: string) => void): void {
    this.#isPairing = false
    this.#take = take
  }
}
