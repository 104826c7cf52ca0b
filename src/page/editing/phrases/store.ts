import { useSyncExternalStore } from 'react'
import {
  type CueQuickPhrasesDocument,
  type CueQuickPhrasesPatch,
  type CueQuickPhrasesResult,
  type CueQuickPhrasesState,
  DEFAULT_STATE,
  MAX_STORAGE_BYTES,
  normalizeCueQuickPhraseDocument,
  type Phrase,
  validateCueQuickPhrasePatch,
} from '#shared/editing/quick-phrases'
import type { Stop } from '#shared/scope'

/** Where a page without a desktop side keeps the library. */
export const CUE_QUICK_PHRASES_KEY = 'ombrix-cue-quick-phrases-v1'

/** What the panel shows: the same object until the next change. */
export interface CueQuickPhrasesView extends CueQuickPhrasesState {
  /** The phrases are those of the leading computer, and can't be changed here. */
  readonly following: boolean
}

export type SaveAnswer = { readonly ok: true } | { readonly ok: false; readonly error: string }

/** What the library works on. */
export interface PhraseHost {
  /** None while the page is drawn without a window. */
  window: Pick<Window, 'addEventListener' | 'removeEventListener'> | undefined
  /** Called for each use, since the mere access can fail. */
  storage(): Pick<Storage, 'getItem' | 'setItem'>
  desktop?:
    | {
        getCueQuickPhrases?(): Promise<unknown>
        saveCueQuickPhrases?(patch: CueQuickPhrasesPatch): Promise<CueQuickPhrasesResult>
      }
    | undefined
}

const NOT_READ = '本机词库读取失败，请重试。'
const NOT_SAVED = '保存失败，请检查本机存储空间或权限后重试。'

const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** The one phrase library of this computer, as the page knows it. */
export function createCueQuickPhraseStore({ window: view, storage, desktop }: PhraseHost) {
  const onDesktop = Boolean(desktop?.getCueQuickPhrases ?? desktop?.saveCueQuickPhrases)
  const listeners = new Set<() => void>()
  let local = DEFAULT_STATE
  let following = false
  /** The phrases of the leading computer. */
  let overlay: readonly Phrase[] | null = null
  let shown = draw()
  /** Counts saves, and what other pages have stored, so that a slow load never brings back an older library. */
  let changes = 0
  let loading: Promise<void> | null = null
  let lastWrite: Promise<unknown> = Promise.resolve()

  function draw(): CueQuickPhrasesView {
    return Object.freeze({ phrases: overlay ?? local.phrases, collapsed: local.collapsed, following })
  }

  function notify(): void {
    shown = draw()
    for (const listener of [...listeners]) {
      try {
        listener()
      } catch {
        // The library has changed all the same: nobody's fault may make a save look failed.
      }
    }
  }

  function publish(state: CueQuickPhrasesState): boolean {
    if (same(state, local)) return false
    local = state
    notify()
    return true
  }

  function readStorage(): CueQuickPhrasesState {
    const text = storage().getItem(CUE_QUICK_PHRASES_KEY)
    if (!text || text.length > MAX_STORAGE_BYTES) return DEFAULT_STATE
    try {
      return normalizeCueQuickPhraseDocument(JSON.parse(text))
    } catch {
      return DEFAULT_STATE
    }
  }

  async function readDesktop(): Promise<CueQuickPhrasesState> {
    const result = validateCueQuickPhrasePatch(await desktop!.getCueQuickPhrases!())
    if (!result.ok) throw new Error(result.error)
    return result.state
  }

  async function load(): Promise<void> {
    const before = changes
    const state = onDesktop ? await readDesktop() : readStorage()
    if (changes === before && !publish(state)) notify()
  }

  /** Once for the life of the page; after a failure whoever asks next tries again. */
  function ensureLoaded(): Promise<void> {
    if (!view) return Promise.resolve()
    loading ??= load().catch((cause) => {
      loading = null
      throw new Error(NOT_READ, { cause })
    })
    return loading
  }

  async function writeDesktop(patch: CueQuickPhrasesPatch): Promise<CueQuickPhrasesResult> {
    ensureLoaded().catch(() => {})
    const answer = await desktop!.saveCueQuickPhrases!(patch)
    if (!answer?.ok) return { ok: false, error: answer?.error || NOT_SAVED }
    return validateCueQuickPhrasePatch(answer.state)
  }

  async function writeStorage(patch: CueQuickPhrasesPatch): Promise<CueQuickPhrasesResult> {
    await ensureLoaded()
    const result = validateCueQuickPhrasePatch(patch, local)
    if (result.ok) {
      const document: CueQuickPhrasesDocument = { version: 1, ...result.state }
      storage().setItem(CUE_QUICK_PHRASES_KEY, JSON.stringify(document))
    }
    return result
  }

  async function write(patch: CueQuickPhrasesPatch): Promise<SaveAnswer> {
    try {
      const result = onDesktop ? await writeDesktop(patch) : await writeStorage(patch)
      if (!result.ok) return result
      changes += 1
      publish(result.state)
      return { ok: true }
    } catch {
      return { ok: false, error: NOT_SAVED }
    }
  }

  function onStorage({ key }: StorageEvent): void {
    // No key: the other page has cleared everything.
    if (key !== null && key !== CUE_QUICK_PHRASES_KEY) return
    changes += 1
    publish(readStorage())
  }

  return {
    /** The first who listens starts the load. */
    subscribeCueQuickPhrases(listener: () => void): Stop {
      if (listeners.size === 0 && !onDesktop) view?.addEventListener('storage', onStorage)
      const entry = () => listener()
      listeners.add(entry)
      ensureLoaded().catch(() => {})
      return () => {
        if (listeners.delete(entry) && listeners.size === 0) view?.removeEventListener('storage', onStorage)
      }
    },

    getCueQuickPhrasesView: (): CueQuickPhrasesView => shown,

    /** This computer's own library, also while it follows another. */
    getCueQuickPhrases: (): CueQuickPhrasesState => local,

    /** The same, once it has been read; rejects with words for the operator. */
    async loadCueQuickPhrases(): Promise<CueQuickPhrasesState> {
      await ensureLoaded()
      return local
    },

    /** One after the other, in the order of the calls. */
    async saveCueQuickPhrases(patch: CueQuickPhrasesPatch): Promise<SaveAnswer> {
      if (!view) return { ok: false, error: '当前环境无法保存快捷词条。' }
      const result = validateCueQuickPhrasePatch(patch)
      if (!result.ok) return result
      const { phrases, collapsed } = result.state
      const kept = {
        ...('phrases' in patch && { phrases }),
        ...('collapsed' in patch && { collapsed }),
      }
      const saved = lastWrite.then(() => write(kept))
      lastWrite = saved
      return saved
    },

    setCueQuickPhrasesFollowing(next: boolean): void {
      if (next === following) return
      following = next
      overlay = null
      notify()
    },

    /** Shows the phrases of the leading computer, or without them the own ones; never saved. Throws when they are no library. */
    setCueQuickPhrasesOverlay(phrases?: readonly Phrase[] | null): void {
      if (!following) return
      const result = phrases ? validateCueQuickPhrasePatch({ phrases }) : null
      if (result && !result.ok) throw new Error(result.error)
      const next = result?.state.phrases ?? null
      if (same(next, overlay)) return
      overlay = next
      notify()
    },
  }
}

const store = createCueQuickPhraseStore({
  window: globalThis.window,
  storage: () => globalThis.localStorage,
  desktop: globalThis.window?.ombrixDesktop,
})

export const {
  subscribeCueQuickPhrases,
  getCueQuickPhrasesView,
  getCueQuickPhrases,
  loadCueQuickPhrases,
  saveCueQuickPhrases,
  setCueQuickPhrasesFollowing,
  setCueQuickPhrasesOverlay,
} = store

const beforeAnything = getCueQuickPhrasesView()

export function useCueQuickPhrases(): CueQuickPhrasesView {
  return useSyncExternalStore(subscribeCueQuickPhrases, getCueQuickPhrasesView, () => beforeAnything)
}
