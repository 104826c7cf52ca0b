import { request } from '#shared/bridge/kinds'
import type { Saved } from '#shared/bridge/records'

/** A settings document of a subject, by the key under which the page reads and saves it. */
export interface Stored<T> {
  readonly document?: T
}

export const stored = <T>(): Stored<T> => ({})

/** `Documents` names what every subject stores. */
export const settingsBridge = <Documents extends object>() => ({
  /** Null for what was never saved; rejects when something was, and can't be read. */
  get: request<<Key extends keyof Documents>(key: Key) => Promise<Documents[Key] | null>>('pro-settings:get'),
  set: request<<Key extends keyof Documents>(key: Key, value: Documents[Key]) => Promise<Saved>>(
    'pro-settings:set',
  ),
})
