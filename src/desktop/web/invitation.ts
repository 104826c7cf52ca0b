import { randomBytes } from 'node:crypto'

/** Lets a new window fetch the page while nobody can add the secret of this run to its requests yet. */
export interface Invitation {
  readonly address: string
  /** The page is kept back until then. */
  release(): void
}

/** Each invitation is good for one request. */
export class Invitations {
  #open = new Map<string, Promise<void>>()

  create(origin: string): Invitation {
    const path = `/?invitation=${randomBytes(32).toString('base64url')}`
    let release = () => {}
    const released = new Promise<void>((resolve) => {
      release = resolve
    })
    this.#open.set(path, released)
    return { address: origin + path, release }
  }

  /** Answers for an invited request once the page is released, and for all others at once. */
  async accept(path: string): Promise<boolean> {
    const released = this.#open.get(path)
    this.#open.delete(path)
    await released
    return released !== undefined
  }
}
