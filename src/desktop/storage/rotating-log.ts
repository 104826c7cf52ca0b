import { dirname } from 'node:path'
import { type Files, isMissing, nodeFiles } from './files'
import { SerialQueue } from './serial-queue'

export interface RotatingLogOptions {
  files?: Files
  /** A file that would grow beyond this becomes the older one. */
  maxBytes?: number
}

/** A text file and one older file beside it (".1"). Nothing is opened before the first entry. */
export class RotatingLog {
  readonly #file: string
  readonly #files: Files
  readonly #maxBytes: number
  readonly #queue = new SerialQueue()
  #size: number | undefined

  constructor(file: string, options: RotatingLogOptions = {}) {
    this.#file = file
    this.#files = options.files ?? nodeFiles
    this.#maxBytes = options.maxBytes ?? 2 * 1024 * 1024
  }

  /** Appends in the background. A log that can't be written must not disturb the show. */
  append(entry: string): void {
    this.#queue.run(() => this.#write(entry)).catch(() => {})
  }

  flush(): Promise<void> {
    return this.#queue.whenIdle()
  }

  async #write(entry: string): Promise<void> {
    const bytes = Buffer.byteLength(entry)
    this.#size ??= await this.#sizeOnDisk()
    if (this.#size > 0 && this.#size + bytes > this.#maxBytes) {
      // Where something else holds the file open, the log goes on in it until the next limit.
      await this.#files.rename(this.#file, `${this.#file}.1`).catch(() => {})
      this.#size = 0
    }
    await this.#files.appendFile(this.#file, entry, { mode: 0o600 })
    this.#size += bytes
  }

  async #sizeOnDisk(): Promise<number> {
    try {
      return (await this.#files.stat(this.#file)).size
    } catch (error) {
      if (!isMissing(error)) throw error
      await this.#files.mkdir(dirname(this.#file), { recursive: true, mode: 0o700 })
      return 0
    }
  }
}
