import type { StoredSettings } from '#shared/bridge/table'
import { type Observable, observable } from '#shared/observable'
import { failureText } from '#shared/text/failure-text'
import { fill } from '#shared/text/fill'
import { createLatestValueWriter } from '../latest-value-writer'
import type { Player, PlayerHost } from '../player/player'
import { t } from '../text/i18n'

export interface SettingsState<Value> {
  readonly value: Value
  /** The first read has ended, one way or the other. */
  readonly loaded: boolean
  /** The value was read or saved. Loaded and not known, it is a default in place of what can't be read. */
  readonly known: boolean
  readonly saving: boolean
  /** What went wrong last, as a source text; empty when nothing did. */
  readonly error: string
}

/** The settings document of one subject. */
export interface Settings<Value> {
  readonly state: Observable<SettingsState<Value>>
  /** True when the value is in force. */
  change(value: unknown): Promise<boolean>
  dispose(): void
}

interface SettingsOptions<Key extends keyof StoredSettings> {
  key: Key
  /** Makes a whole value of anything, of nothing too. */
  normalise(value: unknown): StoredSettings[Key]
  /** "{0}" stands for the reason. */
  texts: { notRead: string; notSaved: string }
  /** An ordinary browser keeps the value under a name, or says why it can't. */
  browser: { storedAs: string } | { refusal: string }
  /**
   * A changed value is in force once it is saved. With these it is in force at once, for what is turned by hand:
   * the newest value is saved behind it, and the window waits for that before it closes.
   */
  saveBehind?: Pick<Player, 'endings' | 'lastTries'>
  /**
   * What can't be read now may be whole at the next start, so nothing is written over it: until then a change is only
   * in force. True for a choice that the operator was told to make anew.
   */
  replacesUnread?: true
}

type Host = Pick<PlayerHost, 'env' | 'desktop'>

interface Place<Value> {
  read(): Promise<unknown>
  write(value: Value): Promise<{ ok: boolean }>
  /** Why nothing can be kept here. */
  refusal?: string
}

function placeOf<Key extends keyof StoredSettings>(
  { env, desktop }: Host,
  { key, browser }: SettingsOptions<Key>,
): Place<StoredSettings[Key]> {
  if (desktop) {
    const { get, set } = desktop.ombrixProSettings
    return { read: () => get(key), write: (value) => set(key, value) }
  }
  if ('refusal' in browser) {
    return { ...browser, read: async () => null, write: async () => ({ ok: false }) }
  }
  return {
    read: async () => JSON.parse(env.storage.get(browser.storedAs) ?? 'null'),
    async write(value) {
      env.storage.set(browser.storedAs, JSON.stringify(value))
      return { ok: true }
    },
  }
}

export function createSettings<Key extends keyof StoredSettings>(
  host: Host,
  options: SettingsOptions<Key>,
): Settings<StoredSettings[Key]> {
  type Value = StoredSettings[Key]
  const { normalise, texts, saveBehind, replacesUnread = false } = options
  const place = placeOf(host, options)
  const state = observable<SettingsState<Value>>({
    value: normalise(undefined),
    loaded: false,
    known: false,
    saving: false,
    error: '',
  })
  const set = (patch: Partial<SettingsState<Value>>) => state.set({ ...state.get(), ...patch })
  let disposed = false
  let mayWrite = true

  async function load(): Promise<void> {
    try {
      const value = normalise(await place.read())
      if (!disposed) set({ value, loaded: true, known: true })
    } catch (error) {
      mayWrite = replacesUnread
      if (!disposed) set({ loaded: true, error: fill(texts.notRead, [failureText(error)]) })
    }
  }
  void load()

  async function write(value: Value): Promise<void> {
    const { ok } = await place.write(value)
    if (!ok) throw new Error('保存未完成')
  }
  const notSaved = (error: unknown) =>
    set({ saving: false, error: fill(texts.notSaved, [failureText(error)]) })

  const behind =
    saveBehind &&
    createLatestValueWriter({
      ...host.env,
      write,
      onResult: () => set({ saving: false, known: true, error: '' }),
      onError: notSaved,
    })
  const stopWaiting = behind && saveBehind.endings.add(behind.whenIdle)
  const stopTrying =
    behind &&
    saveBehind.lastTries.add(async () => {
      const { value, known, error } = state.get()
      if (!known || !error) return ''
      behind.enqueue(value)
      await behind.whenIdle()
      return t(state.get().error)
    })

  let newest = 0
  async function saveFirst(value: Value): Promise<boolean> {
    newest += 1
    const own = newest
    const isCurrent = () => own === newest && !disposed
    set({ saving: true, error: '' })
    try {
      await write(value)
    } catch (error) {
      if (isCurrent()) notSaved(error)
      return false
    }
    if (isCurrent()) set({ value, saving: false, known: true })
    return isCurrent()
  }

  return {
    state,
    async change(given) {
      if (disposed || !state.get().loaded) return false
      if (place.refusal) {
        set({ error: place.refusal })
        return false
      }
      const value = normalise(given)
      if (!mayWrite) {
        set({ value })
        return true
      }
      if (!behind) return saveFirst(value)
      set({ value, saving: true, error: '' })
      behind.enqueue(value)
      return true
    },
    dispose() {
      disposed = true
      stopWaiting?.()
      stopTrying?.()
      behind?.dispose()
    },
  }
}
