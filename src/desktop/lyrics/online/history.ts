import { readFile, stat } from 'node:fs/promises'
import { isMediaId } from '#shared/identifiers'
import { isRecord } from '#shared/values'
import { isMissing } from '../../storage/files'
import { SerialQueue } from '../../storage/serial-queue'
import type { StateStorage } from '../../storage/state-storage'

const MAX_KEYS = 20_000
const MAX_BYTES = MAX_KEYS * 70
const MAX_ADDED = 64

/** A key is a digest, written as media identifiers are. */
const isKey = isMediaId

interface HistoryOptions {
  file: string
  storage: Pick<StateStorage, 'writeAtomic'>
}

/** The songs for which the service had no lyrics, so that the next search leaves them out. */
export class OnlineLyricsHistory {
  /** A close waits for it. */
  readonly writes = new SerialQueue()
  readonly #options: HistoryOptions
  #loaded: Promise<readonly string[]> | undefined

  constructor(options: HistoryOptions) {
    this.#options = options
  }

  /** The oldest first. */
  async read(): Promise<readonly string[]> {
    await this.writes.whenIdle()
    return this.#load()
  }

  async add(keys: unknown): Promise<boolean> {
    if (!Array.isArray(keys) || keys.length > MAX_ADDED || !keys.every(isKey)) {
      throw new Error('歌词匹配记录无效')
    }
    return this.writes.run(async () => {
      const known = await this.#load()
      const all = new Set([...known, ...keys])
      if (all.size === known.length) return true
      const next = [...all].slice(-MAX_KEYS)
      const { file, storage } = this.#options
      await storage.writeAtomic(file, `${JSON.stringify({ version: 1, keys: next })}\n`)
      this.#loaded = Promise.resolve(next)
      return true
    })
  }

  /** Once in a run, also when it fails: what can't be read must not be replaced. */
  #load(): Promise<readonly string[]> {
    this.#loaded ??= readKeys(this.#options.file)
    return this.#loaded
  }
}

async function readKeys(file: string): Promise<readonly string[]> {
  let text: string
  try {
    if ((await stat(file)).size > MAX_BYTES) return []
    text = await readFile(file, 'utf8')
  } catch (error) {
    if (isMissing(error)) return []
    throw error
  }
  try {
    const stored: unknown = JSON.parse(text)
    const keys = isRecord(stored) && stored.version === 1 ? stored.keys : []
    return Array.isArray(keys) ? [...new Set(keys.filter(isKey))].slice(-MAX_KEYS) : []
  } catch {
    return []
  }
}
