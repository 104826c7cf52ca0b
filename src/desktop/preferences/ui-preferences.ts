import type { Saved } from '#shared/bridge/records'
import { normalizeUiPreferences, type UiPreferences } from '#shared/preferences/ui-preferences'
import { isUiTheme, migrateUiTheme } from '#shared/preferences/ui-theme'
import { isRecord } from '#shared/values'
import { SerialQueue } from '../storage/serial-queue'
import type { StateStorage } from '../storage/state-storage'

/** What follows a changed record, such as a new menu after a change of language. */
export type PreferenceEffect = (now: UiPreferences, before: UiPreferences) => void | Promise<void>

export interface PreferencesOptions {
  file: string
  storage: StateStorage
  effects: readonly PreferenceEffect[]
}

const isLocale = (value: unknown) => value === 'zh' || value === 'en'

/** A stored record may still name a theme that has been renamed since. */
const isStored = (value: unknown): value is Record<string, unknown> =>
  isRecord(value) && isLocale(value.locale) && isUiTheme(migrateUiTheme(value.theme))

/** The interface preferences that the desktop half holds; the page sends a whole record at each change. */
export class Preferences {
  readonly writes = new SerialQueue()
  /** Subjects add theirs. A change is answered once all of them are through. */
  readonly effects: PreferenceEffect[]
  readonly #options: PreferencesOptions
  #record = normalizeUiPreferences(null)

  constructor(options: PreferencesOptions) {
    this.#options = options
    this.effects = [...options.effects]
  }

  /** Reads the stored record at the start; without a usable one the defaults stay. */
  async load(): Promise<void> {
    const stored = await this.#options.storage.loadJson(this.#options.file, null, isStored)
    if (stored) this.#record = normalizeUiPreferences(stored)
  }

  readonly getUiPreferences = (): UiPreferences => this.#record

  /** The record is in force before it is written, and stays so when the write fails. */
  readonly setUiPreferences = async (value: unknown): Promise<Saved> => {
    if (!isRecord(value) || !isLocale(value.locale) || !isUiTheme(value.theme)) {
      throw new Error('Invalid UI preferences')
    }
    const before = this.#record
    const now = normalizeUiPreferences(value)
    this.#record = now
    const effects = this.effects.map(async (effect) => effect(now, before))
    const write = this.writes.run(() => this.#options.storage.atomicWriteJson(this.#options.file, now))
    await Promise.all([write, ...effects])
    return { ok: true }
  }
}
