const WINDOW_MS = 60_000
const MAX_PEERS = 256
const MAX_REQUESTS = 240
const MAX_FAILURES = 8
const MAX_CONNECTIONS = 6

/** What one address has done lately. */
interface SongTransferPeer {
  connections: number
  until: number
  requests: number
  failures: number
}

/** Keeps one phone, or somebody who guesses, from taking the place of all others. */
export class Peers {
  readonly #peers = new Map<string, SongTransferPeer>()

  /** Nothing when too many addresses are known. */
  #peer(address: string): SongTransferPeer | null {
    const now = Date.now()
    let peer = this.#peers.get(address)
    if (!peer) {
      if (this.#peers.size >= MAX_PEERS) this.#forget(now)
      if (this.#peers.size >= MAX_PEERS) return null
      peer = { connections: 0, until: 0, requests: 0, failures: 0 }
      this.#peers.set(address, peer)
    }
    if (peer.until <= now) Object.assign(peer, { until: now + WINDOW_MS, requests: 0, failures: 0 })
    return peer
  }

  #forget(now: number): void {
    for (const [address, { connections, until }] of this.#peers) {
      if (connections === 0 && until <= now) this.#peers.delete(address)
    }
  }

  /** Counts a connection; answers how to count it off again, or null when there are enough. */
  connect(address: string): (() => void) | null {
    const peer = this.#peer(address)
    if (!peer || peer.connections >= MAX_CONNECTIONS) return null
    peer.connections += 1
    return () => {
      peer.connections -= 1
    }
  }

  /** Counts a request; answers how to note that it failed, or null when it isn't answered at all. */
  request(address: string): (() => void) | null {
    const peer = this.#peer(address)
    if (!peer) return null
    peer.requests += 1
    if (peer.requests > MAX_REQUESTS || peer.failures >= MAX_FAILURES) return null
    return () => {
      peer.failures += 1
    }
  }
}
