import { join } from 'node:path'
import { normalizeMonitorSettings } from '#shared/audio/monitor-settings'
import type { Saved, SettingsDocument } from '#shared/bridge/records'
import { isRecord } from '#shared/values'
import { SerialQueue } from '../storage/serial-queue'
import type { StateStorage } from '../storage/state-storage'

/** One settings document of the page, in a file of its own. */
export interface SettingsArea {
  key: string
  /** In UTF-8 bytes of the value as the page sent it. */
  maxBytes: number
  /** Default: the stored document or its backup, null when neither can be used. */
  read?(storage: StateStorage, file: string): Promise<SettingsDocument | null>
  /** Shapes what is read, null included. */
  normaliseRead?(value: SettingsDocument | null): SettingsDocument | null
  /** Shapes a copy of what the page sent; may refuse it by throwing. */
  normaliseWrite?(value: SettingsDocument): SettingsDocument
  /** Runs once the document is on disk. */
  written?(value: SettingsDocument): void | Promise<void>
}

const SMALL = 64 * 1024

export const settingsAreas: readonly SettingsArea[] = [
  { key: 'control', maxBytes: SMALL },
  { key: 'outputFx', maxBytes: SMALL },
  {
    key: 'monitor',
    maxBytes: SMALL,
    normaliseRead: (value) => ({ ...normalizeMonitorSettings(value) }),
    normaliseWrite: (value) => ({ ...normalizeMonitorSettings(value) }),
  },
]

export interface SettingsOptions {
  folder: string
  storage: StateStorage
  areas?: readonly SettingsArea[]
}

/** Serves `ombrixProSettings`. */
export class Settings {
  readonly writes = new SerialQueue()
  readonly #folder: string
  readonly #storage: StateStorage
  readonly #areas: ReadonlyMap<unknown, SettingsArea>

  constructor({ folder, storage, areas = settingsAreas }: SettingsOptions) {
    this.#folder = folder
    this.#storage = storage
    this.#areas = new Map(areas.map((area) => [area.key, area]))
  }

  readonly get = async (key: unknown): Promise<SettingsDocument | null> => {
    const area = this.#area(key)
    await this.writes.whenIdle()
    const value = area.read
      ? await area.read(this.#storage, this.#file(area))
      : await this.#storage.loadJson(this.#file(area), null, isRecord)
    return area.normaliseRead ? area.normaliseRead(value) : value
  }

  readonly set = async (key: unknown, value: unknown): Promise<Saved> => {
    const area = this.#area(key)
    if (!isRecord(value)) throw new Error('专业设置内容无效')
    const text = JSON.stringify(value)
    if (Buffer.byteLength(text) > area.maxBytes) throw new Error('专业设置内容过大')
    const copy: SettingsDocument = JSON.parse(text)
    const document = area.normaliseWrite?.(copy) ?? copy
    await this.writes.run(async () => {
      await this.#storage.atomicWriteJson(this.#file(area), document)
      await area.written?.(document)
    })
    return { ok: true }
  }

  #area(key: unknown): SettingsArea {
    const area = this.#areas.get(key)
    if (!area) throw new Error('专业设置名称无效')
    return area
  }

  #file(area: SettingsArea): string {
    return join(this.#folder, `pro-settings-${area.key}.json`)
  }
}
