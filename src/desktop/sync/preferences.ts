import { randomBytes } from 'node:crypto'
import { isHex32 } from '#shared/sync/projects'
import { isRecord } from '#shared/values'
import { SerialQueue } from '../storage/serial-queue'
import type { Log, StateStorage } from '../storage/state-storage'
import { t } from '../text/localization'

const MAX_NAME = 80

/** What others know this computer by: its name, and an identity of which its shows are part for good. */
export class SyncPreferences {
  readonly writes = new SerialQueue()
  readonly #options: { file: string; storage: StateStorage; log: Log }
  #name: string | undefined
  #originId = randomBytes(16).toString('hex')
  /** The file is there but can't be read now: nothing may take its place. */
  #isHidden = false

  constructor(options: { file: string; storage: StateStorage; log: Log }) {
    this.#options = options
  }

  get deviceName(): string | undefined {
    return this.#name
  }

  get originId(): string {
    return this.#originId
  }

  /** Always resolves: a session can do without the file. */
  async load(): Promise<void> {
    const { file, storage, log } = this.#options
    const stored = await storage.readJson(file, isRecord, { insist: true })
    if (stored.state === 'unusable') {
      this.#isHidden = stored.copies.some(({ reason }) => reason === 'unreadable')
      log(t('无法读取同步设备设置，使用本次会话设置'), stored.copies[0]?.cause)
    }
    const { deviceName, originId } = stored.state === 'valid' ? stored.value : {}
    if (typeof deviceName === 'string' && deviceName.length <= MAX_NAME) this.#name = deviceName
    if (isHex32(originId)) {
      this.#originId = originId
      return
    }
    await this.#write(this.#name).catch((error) => log(t('无法保存同步主机身份，本次连接仍可使用'), error))
  }

  async rename(name: string): Promise<void> {
    await this.#write(name)
    this.#name = name
  }

  #write(deviceName: string | undefined): Promise<void> {
    const { file, storage } = this.#options
    return this.writes.run(async () => {
      if (this.#isHidden) return
      await storage.atomicWriteJson(file, { deviceName, originId: this.#originId })
    })
  }
}
