const LASTS_MS = 1000
const MAX_ADDRESSES = 256

/** How many requests an address may make within a second. */
export class RequestWindow {
  readonly #limit: number
  readonly #windows = new Map<string, { readonly since: number; count: number }>()

  constructor(limit: number) {
    this.#limit = limit
  }

  admits(address: string, now: number): boolean {
    if (this.#windows.size > MAX_ADDRESSES) this.#windows.clear()
    let window = this.#windows.get(address)
    if (!window || Math.abs(now - window.since) >= LASTS_MS) {
      window = { since: now, count: 0 }
      this.#windows.set(address, window)
    }
    window.count += 1
    return window.count <= this.#limit
  }
}
