import type { DesktopBridge } from '#shared/bridge/table'
import type { LyricBindingChange } from '#shared/lyrics/bindings'
import { type Observable, observable } from '#shared/observable'
import { failureText } from '#shared/text/failure-text'
import type { PageEnv } from '../../env'
import {
  matchOnlineBatch,
  type OnlineLyricsProgress,
  type OnlineLyricsRow,
  onlineLyricsTrackIdentity,
} from './batch'

/** A run over the songs of one view, and how its view stood when it began. */
export interface BatchView {
  readonly progress: OnlineLyricsProgress
  /** Songs that had lyrics, and those that are known to have none. */
  readonly linked: number
  readonly remembered: number
  readonly total: number
}

export interface MatchingState {
  /** Songs without lyrics at the service, by their digests; undefined until it is read, null without a service. */
  readonly history: ReadonlySet<string> | null | undefined
  /** The digests that are known so far, by the identity of a song. */
  readonly digests: ReadonlyMap<string, string>
  readonly running: boolean
  /** Of the last run in this view. */
  readonly batch: BatchView | null
  /** Source texts; empty when there is nothing to say. */
  readonly message: string
  readonly warning: string
}

export interface OnlineMatching {
  readonly state: Observable<MatchingState>
  /** What the page shows now. Another view or a lock stops a run. */
  show(view: { scopeKey: string; locked: boolean }): void
  /** Learns by which digests these songs are remembered. */
  learn(rows: readonly OnlineLyricsRow[]): Promise<void>
  /** Looks for the lyrics of `selection`; the rest of the view is only counted. */
  start(selection: readonly OnlineLyricsRow[], counts: Omit<BatchView, 'progress'>): Promise<void>
  stop(): void
  dispose(): void
}

const hexOf = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

/** By which a song without lyrics is remembered. */
async function historyDigest(identity: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(identity))
  return hexOf(new Uint8Array(digest))
}

/** The end of the newest batch of the page, while it runs. */
let finishingBatch: Promise<void> | undefined

/** The next place in the row of all batches: the desktop half serves one at a time, whichever view began it. */
function queueLyricsBatch(): { previous: Promise<void> | undefined; release: () => void } {
  const previous = finishingBatch
  let release = () => {}
  const finished = new Promise<void>((resolve) => {
    release = () => {
      if (finishingBatch === finished) finishingBatch = undefined
      resolve()
    }
  })
  finishingBatch = finished
  return { previous, release }
}

interface MatchingOptions {
  bridge: DesktopBridge['ombrixOnlineLyrics'] | undefined
  env: Pick<PageEnv, 'now' | 'timer'>
  /** Gives the songs what was found; false when the shows must not be edited. */
  commit: (changes: readonly LyricBindingChange[]) => boolean
}

const NOT_READ = '暂时无法读取上次歌词搜索进度'

/** The search for lyrics behind one view of the lyrics page. */
export function createOnlineMatching({ bridge, env, commit }: MatchingOptions): OnlineMatching {
  const state = observable<MatchingState>({
    history: bridge ? undefined : null,
    digests: new Map(),
    running: false,
    batch: null,
    message: '',
    warning: '',
  })
  const set = (patch: Partial<MatchingState>) => state.set({ ...state.get(), ...patch })
  let scope: string | undefined
  let locked = false
  let job: AbortController | undefined

  async function loadHistory(): Promise<void> {
    if (!bridge) return
    try {
      await finishingBatch
      const keys = await bridge.history()
      set({ history: keys && new Set(keys) })
    } catch {
      set({ history: state.get().history ?? new Set(), warning: NOT_READ })
    }
  }

  /** In memory at once: the view goes on from there, also when the disk is full. */
  async function remember(rows: readonly OnlineLyricsRow[]): Promise<void> {
    const { digests, history } = state.get()
    const keys = rows.flatMap((row) => digests.get(onlineLyricsTrackIdentity(row)) ?? [])
    if (keys.length === 0) return
    set({ history: new Set([...(history ?? []), ...keys]) })
    const saved = await bridge?.remember(keys).catch(() => false)
    if (!saved) set({ warning: '歌词进度未能写入磁盘' })
  }

  return {
    state,
    show(view) {
      const isOther = scope !== undefined && view.scopeKey !== scope
      const isFree = !view.locked && (locked || scope === undefined)
      scope = view.scopeKey
      locked = view.locked
      // What a run has to say belongs to the view in which it began.
      if (isOther) {
        job?.abort()
        job = undefined
        set({ running: false, batch: null, message: '' })
      }
      if (locked) job?.abort()
      if (isFree || state.get().history === undefined) void loadHistory()
    },
    async learn(rows) {
      const { digests } = state.get()
      const unknown = rows.map(onlineLyricsTrackIdentity).filter((identity) => !digests.has(identity))
      if (unknown.length === 0) return
      try {
        const learned = await Promise.all(
          unknown.map(async (identity) => [identity, await historyDigest(identity)] as const),
        )
        set({ digests: new Map([...state.get().digests, ...learned]) })
      } catch {
        set({ warning: NOT_READ })
      }
    },
    async start(selection, counts) {
      if (!bridge || job || locked || selection.length === 0) return
      const batch = hexOf(crypto.getRandomValues(new Uint8Array(16)))
      const own = new AbortController()
      const { signal } = own
      const close = () => void bridge.close(batch).catch(() => {})
      const isShown = () => job === own
      const { previous, release } = queueLyricsBatch()
      job = own
      signal.addEventListener('abort', close)
      set({ running: true, batch: null, message: '' })
      try {
        await previous
        if (signal.aborted) return
        await bridge.begin(batch)
        if (signal.aborted) return
        await matchOnlineBatch({
          rows: selection,
          transport: {
            tags: async ({ originalMediaId, mediaId }) => {
              const id = originalMediaId ?? mediaId
              return id ? bridge.tags(batch, id) : {}
            },
            search: (query) => bridge.search(batch, query),
            close,
          },
          signal,
          bind: commit,
          report: (progress) => isShown() && set({ batch: { progress, ...counts } }),
          remember,
          env,
        })
      } catch (error) {
        if (!isShown() || signal.aborted) return
        set({ message: failureText(error) || '在线歌词服务未完成请求' })
      } finally {
        signal.removeEventListener('abort', close)
        await bridge.close(batch).catch(() => {})
        release()
        if (isShown()) {
          job = undefined
          set({ running: false, ...(signal.aborted && { message: '匹配已停止，可继续上次进度' }) })
        }
      }
    },
    stop: () => job?.abort(),
    dispose() {
      const left = job
      job = undefined
      left?.abort()
    },
  }
}
