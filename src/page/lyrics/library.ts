import { EMPTY_CATALOG, normalizeLyricsCatalog } from '#shared/lyrics/catalog'
import type { LyricsCatalog } from '#shared/lyrics/records'
import { type Observable, observable } from '#shared/observable'
import { failureText } from '#shared/text/failure-text'
import { isRecord } from '#shared/values'
import type { Player } from '../player/player'

export interface LyricsLibraryState {
  readonly catalog: LyricsCatalog
  /** False until the library is read, and for good when it can't be: then nothing is ever written over it. */
  readonly loaded: boolean
  readonly saving: boolean
  /** What went wrong last, as a source text; empty when nothing did. */
  readonly error: string
}

export interface LyricsLibrary {
  readonly state: Observable<LyricsLibraryState>
  /** Saves another library; true once it is in force. While one is being saved, others are refused. */
  change(next: LyricsCatalog): Promise<boolean>
}

/** How long a window that is never at rest may keep the library waiting. */
const READ_WITHIN_MS = 2000

/**
 * The library, whole: entries that normalising would drop are never lost without a word. Its bytes are counted by
 * the desktop half, when it writes them.
 */
function wholeCatalog(given: unknown, failure: string): LyricsCatalog {
  const catalog = normalizeLyricsCatalog(given, { measured: true })
  const entries = isRecord(given) && given.version === 1 ? given.entries : undefined
  if (!Array.isArray(entries) || entries.length !== catalog.entries.length) throw new Error(failure)
  return catalog
}

/** The lyrics that were imported on this computer, and the switch for showing any. */
export function createLyricsLibrary({ desktop, env, store, scope }: Player): LyricsLibrary {
  const state = observable<LyricsLibraryState>({
    catalog: EMPTY_CATALOG,
    loaded: false,
    saving: false,
    error: '',
  })
  const set = (patch: Partial<LyricsLibraryState>) => {
    if (!scope.ended) state.set({ ...state.get(), ...patch })
  }

  async function load(): Promise<void> {
    try {
      const stored = (await desktop?.ombrixProSettings.get('lyrics')) ?? null
      set({ loaded: true, ...(stored && { catalog: wholeCatalog(stored, 'damaged') }) })
    } catch {
      set({ error: '歌词库读取失败，请重新打开软件后重试' })
    }
  }
  // It can have 16 MB, and the show comes first.
  const stopWatching = store.watch(
    ({ restore }) => restore !== 'running',
    () => {
      stopWatching()
      scope.add(env.idle(() => void load(), READ_WITHIN_MS))
    },
  )

  return {
    state,
    async change(next) {
      const { loaded, saving } = state.get()
      if (scope.ended || !loaded || saving) return false
      set({ saving: true, error: '' })
      try {
        const catalog = wholeCatalog(next, '部分歌词内容无效，未保存本次更改')
        if (!desktop) throw new Error('请在专业版桌面客户端管理歌词')
        const { ok } = await desktop.ombrixProSettings.set('lyrics', catalog)
        if (!ok) throw new Error('歌词库保存失败，请重试')
        set({ catalog, saving: false })
        return !scope.ended
      } catch (error) {
        set({ saving: false, error: failureText(error) || '歌词库保存失败，请重试' })
        return false
      }
    },
  }
}
