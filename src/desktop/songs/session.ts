import { randomBytes } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { SongLine } from './phones/line'

/** Names a session or a file to those who have scanned the code. */
export const token = (): string => randomBytes(24).toString('hex')

/** A song that phones may fetch: the operator's own file as it stands in the store. */
export interface SharedSongFile {
  readonly mediaId: string
  /** Under which phones save it; no two files of a session share one. */
  readonly name: string
  readonly path: string
  readonly size: number
}

/** What is known of an upload that its phone may try again. */
export interface SongUploadReceipt {
  readonly name: string
  readonly size: number
  done: boolean
}

/** One open invitation. Whoever holds its key may send, or fetch. */
export class SongTransferSession {
  readonly key = token()
  readonly expiresAt: number
  readonly files: readonly (SharedSongFile & { readonly key: string })[]
  /** Answers that are under way. */
  readonly responses = new Set<ServerResponse>()
  readonly receipts = new Map<string, SongUploadReceipt>()
  readonly line = new SongLine()
  readonly #timer: NodeJS.Timeout

  constructor(files: readonly SharedSongFile[], lifetime: number, expired: () => void) {
    this.files = files.map((file) => ({ ...file, key: token() }))
    this.expiresAt = Date.now() + lifetime
    this.#timer = setTimeout(expired, lifetime).unref()
  }

  get isOpen(): boolean {
    return this.expiresAt > Date.now()
  }

  /** Cuts off whatever is under way; an upload ends with its answer. */
  end(): void {
    clearTimeout(this.#timer)
    for (const response of this.responses) response.destroy()
  }
}
