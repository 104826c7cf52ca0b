import { join } from 'node:path'
import type { Saved } from '#shared/bridge/records'
import type { StoredSettings } from '#shared/bridge/table'
import { isRecord } from '#shared/values'
import type { FileText } from '../storage/replace-file'
import { SerialQueue } from '../storage/serial-queue'
import type { StateStorage } from '../storage/state-storage'

export type SettingsKey = keyof StoredSettings
type SettingsDocument = Record<string, unknown>

/** One settings document of the page, in a file of its own. */
export type SettingsArea = StoredArea & (ShapedWrite | OwnWrite)

interface StoredArea {
  key: SettingsKey
  /**
   * What damaged content counts as, when the backup is of no use either: "missing", as it does by default, lets
   * the page begin anew; "unreadable" refuses the read, for settings whose absence would change a show.
   */
  damaged?: 'missing' | 'unreadable'
  /** Takes the place of the usual read: the stored document or its backup. */
  read?(storage: StateStorage, file: string): Promise<SettingsDocument | null>
  /** Shapes what is read, null included. */
  normaliseRead?(value: SettingsDocument | null): SettingsDocument | null
}

interface ShapedWrite {
  /** In UTF-8 bytes of the value as the page sent it. */
  maxBytes: number
  /** Says what to leave out when it is more. */
  tooMuch?: string
  /** Shapes what the page sent, without changing it in place; may refuse it by throwing. */
  normaliseWrite?(value: SettingsDocument): object
  /** Hears of the document at once: it counts as the page shows it, also when it can't be stored. */
  taken?(value: object): void
  serialise?: never
}

interface OwnWrite {
  /** The text to be stored, in pieces where it is long; refuses what is too much by throwing. */
  serialise(value: SettingsDocument): FileText
}

/** The limit of an area that holds some switches and numbers. */
export const SMALL = 64 * 1024

export interface SettingsOptions {
  folder: string
  storage: StateStorage
}

/** The settings documents of all subjects. */
export class Settings {
  readonly writes = new SerialQueue()
  readonly #folder: string
  readonly #storage: StateStorage
  readonly #areas = new Map<unknown, SettingsArea>()

  constructor({ folder, storage }: SettingsOptions) {
    this.#folder = folder
    this.#storage = storage
  }

  addAreas(areas: readonly SettingsArea[]): void {
    for (const area of areas) {
      if (this.#areas.has(area.key)) throw new Error(`Two subjects store "${area.key}"`)
      this.#areas.set(area.key, area)
    }
  }

  /** Null for what was never saved; rejects when something was, and can't be read. */
  readonly get = async <Key extends SettingsKey>(key: Key): Promise<StoredSettings[Key] | null> => {
    const area = this.#area(key)
    await this.writes.whenIdle()
    const file = this.#file(area)
    const value = area.read
      ? await area.read(this.#storage, file)
      : await this.#storage.loadJson(file, null, isRecord, {
          isLost: ({ reason }) => reason === 'refused' && area.damaged !== 'unreadable',
        })
    return (area.normaliseRead ? area.normaliseRead(value) : value) as StoredSettings[Key] | null
  }

  readonly set = async (key: SettingsKey, value: unknown): Promise<Saved> => {
    const area = this.#area(key)
    if (!isRecord(value)) throw new Error('专业设置内容无效')
    const write = (text: FileText) => this.#storage.atomicWriteSerializedJson(this.#file(area), text)
    if (area.serialise) {
      const text = area.serialise(value)
      await this.writes.run(() => write(text))
      return { ok: true }
    }
    const document = area.normaliseWrite?.(value) ?? value
    area.taken?.(document)
    const text = JSON.stringify(value)
    if (Buffer.byteLength(text) > area.maxBytes) throw new Error(area.tooMuch ?? '专业设置内容过大')
    await this.writes.run(() => write(document === value ? text : JSON.stringify(document)))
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
