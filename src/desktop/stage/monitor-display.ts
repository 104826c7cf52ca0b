import {
  isMonitorDisplay,
  MAX_DISPLAY_BYTES,
  type MonitorDisplayDocument,
  type MonitorDisplaySaved,
  type MonitorDisplaySnapshot,
  mergeMonitorDisplay,
  NO_MONITORS,
  normalizeMonitorDisplay,
} from '#shared/stage/monitor-display'
import { SerialQueue } from '../storage/serial-queue'
import type { Log, StateStorage } from '../storage/state-storage'

const NOT_READ = '监控显示设置未能读取，原文件已保留；本次调整暂不保存。'
const NOT_SAVED = '监控显示设置未保存，请检查磁盘空间或权限后重试。'

const isSmall = (value: unknown) => Buffer.byteLength(JSON.stringify(value)) <= MAX_DISPLAY_BYTES
const isStored = (value: unknown): value is MonitorDisplayDocument =>
  isMonitorDisplay(value) && isSmall(value)

interface DisplayFile {
  readonly file: string
  readonly storage: StateStorage
  readonly log: Log
}

/** What is set on the boards, as the desktop half keeps it. */
export class MonitorDisplayStore {
  readonly #options: DisplayFile
  readonly #writes = new SerialQueue()
  #state = NO_MONITORS
  /** The state is newer than the file. */
  #dirty = false
  /** There is a file, and it can't be used: nothing may take its place. */
  #unavailable = false
  #error = ''

  constructor(options: DisplayFile) {
    this.#options = options
  }

  async load(): Promise<void> {
    const { storage, file, log } = this.#options
    const stored = await storage.readJson(file, isStored, { insist: true })
    if (stored.state === 'valid') this.#state = normalizeMonitorDisplay(stored.value)
    if (stored.state !== 'unusable') return
    this.#unavailable = true
    this.#error = NOT_READ
    for (const { cause } of stored.copies) log(NOT_READ, cause)
  }

  snapshot(): MonitorDisplaySnapshot {
    return { ...this.#state, unavailable: this.#unavailable, ...(this.#error && { error: this.#error }) }
  }

  async save(patch: unknown, missingOnly = false): Promise<MonitorDisplaySaved> {
    if (!isMonitorDisplay(patch) || !isSmall(patch)) return { ok: false, error: '监控显示设置内容无效' }
    return this.#writes.run(async () => {
      if (this.#unavailable) return { ok: false, error: this.#error }
      const next = mergeMonitorDisplay(this.#state, patch, missingOnly)
      if (JSON.stringify(next) !== JSON.stringify(this.#state)) {
        this.#state = next
        this.#dirty = true
      }
      return (await this.#write()) ? { ok: true, state: this.snapshot() } : { ok: false, error: this.#error }
    })
  }

  /** For the close: what could not be written before is tried once more. */
  get idle(): boolean {
    return this.#writes.idle && !this.#dirty
  }

  async drain(): Promise<void> {
    await this.#writes.run(async () => {
      if (!(await this.#write())) throw new Error(this.#error)
    })
  }

  async #write(): Promise<boolean> {
    if (!this.#dirty) return true
    const { storage, file, log } = this.#options
    try {
      await storage.atomicWriteJson(file, this.#state)
    } catch (error) {
      this.#error = NOT_SAVED
      log(NOT_SAVED, error)
      return false
    }
    this.#dirty = false
    this.#error = ''
    return true
  }
}
