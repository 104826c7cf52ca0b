import type { Stop } from '#shared/scope'
import type { PersistedState } from '#shared/show/records'
import { createPersistedProjectPreparer, makePersistedState } from '#shared/show/saved/saved-form'
import type { PlayerCore } from '../core/core'
import type { SavingOps } from '../core/ops'
import type { PlayerState } from '../core/state'
import { LIBRARY_KEY } from './restore'

const SAVE_AFTER_MS = 350
/** After a failed save, as long as the header tells of it. */
const SAVE_AGAIN_MS = 5000
/** The saved form of a large library is prepared in a quiet moment, never on the way to a sound. */
const PREPARE_WITHIN_MS = 100
const RETRY_MS = 50
/** A start that hangs must not keep the library from being saved. */
const MOST_RETRIES = 20
const CLOSE_TRIES = 8
/** Imported music is saved between its batches, but not more often than this. */
const CHECKPOINT_MS = 2000

export const NOT_SAVED = '自动保存失败，请勿关闭软件并检查磁盘空间'

const MESSAGES = {
  notSavedAtClose: '关闭前保存失败，请检查磁盘空间和写入权限后重试',
  stillChanging: '演出仍在更新，请稍后再关闭',
  stillEnding: '任务正在安全结束，请稍后再次退出；已完成的数据会保留。',
}
const ENDING_MS = 20_000

/** What of the window is saved; a change of the open category or of the selection alone writes nothing. */
const SAVED_FIELDS = [
  'activeProjectId',
  'volume',
  'outputDeviceId',
  'uiScale',
  'columns',
  'gridRows',
  'shortcuts',
  'restore',
] as const satisfies readonly (keyof PlayerState)[]

/** Writes the library a moment after each change, and once more before the window closes. */
export function createSaving(core: PlayerCore): SavingOps {
  const { env, store, memory, guards, endings, lastTries, engine, desktop, scope, ops } = core
  const omitCachedLevels = desktop !== undefined
  const prepare = createPersistedProjectPreparer()
  let latest: PersistedState | null = null
  let saves = 0
  /** Only the newest pass sets the indicator: an older write says nothing about newer changes. */
  let pass = 0
  let timer: Stop | null = null
  let preparation: Stop | null = null
  /** A library on its way to the disk that the window shows only afterwards. */
  let ahead: Promise<void> | null = null

  const cancelTimer = () => {
    timer?.()
    timer = null
  }

  const prepared = () => prepare(store.get().projects, { omitCachedLevels })

  /** The same object as long as nothing that is saved has changed. */
  function snapshot(): PersistedState {
    const { selection, ...state } = store.get()
    const next = makePersistedState(
      state.projects,
      { ...state, selectedId: selection.primaryId },
      { preparedProjects: prepared() },
    )
    const fields = Object.keys(next) as (keyof PersistedState)[]
    if (!latest || fields.some((field) => !Object.is(next[field], latest![field]))) latest = next
    return latest
  }

  /** What the window shows once nothing is being written ahead of it: else an older library would follow a newer one. */
  async function settledSnapshot(): Promise<PersistedState> {
    while (ahead) await ahead.catch(() => {})
    return snapshot()
  }

  const maySave = () => store.get().restore === 'done'

  async function write(state: PersistedState): Promise<void> {
    if (desktop) await ops.saveDesktopState(state)
    else env.storage.set(LIBRARY_KEY, JSON.stringify(state))
  }

  /** An import changes the library all the time: then it is written no more often than between batches. */
  function saveDelay(): number {
    const saved = guards.busy() ? memory.lastSaved?.at : undefined
    return saved === undefined
      ? SAVE_AFTER_MS
      : Math.max(SAVE_AFTER_MS, saved + CHECKPOINT_MS - env.wallClock())
  }

  function saveAfter(ms: number): void {
    cancelTimer()
    pass += 1
    const own = pass
    timer = env.timer(ms, async () => {
      timer = null
      try {
        await write(await settledSnapshot())
        if (own === pass) store.set({ saveState: 'saved' })
      } catch {
        if (own !== pass || scope.ended) return
        if (store.get().saveState !== 'error') ops.notify(NOT_SAVED, 'error')
        saveFailed()
      }
    })
  }

  /** Room on the disk, or a lock that is gone, is found without a further edit. */
  function saveFailed(): void {
    store.set({ saveState: 'error' })
    saveAfter(SAVE_AGAIN_MS)
  }

  function beginPass(): void {
    if (!maySave()) return
    saveAfter(saveDelay())
    store.set({ saveState: 'saving' })
  }

  let savedProjects = prepared()
  let retries = 0
  function lookAtProjects(): void {
    preparation = null
    if (retries < MOST_RETRIES && [...engine.decks.values()].some((deck) => deck.pending)) {
      retries += 1
      preparation = env.timer(RETRY_MS, lookAtProjects)
      return
    }
    retries = 0
    const next = prepared()
    if (next === savedProjects) return
    savedProjects = next
    beginPass()
  }
  store.watch(
    (state) => state.projects,
    () => {
      preparation ??= env.idle(lookAtProjects, PREPARE_WITHIN_MS)
    },
  )
  for (const field of SAVED_FIELDS) store.watch((state) => state[field], beginPass)

  function refuseClose(): void {
    const reason = guards.close()
    if (reason) throw new Error(reason)
  }

  /** What takes too long goes on in the open window. */
  async function endInTime(end: () => Promise<void>): Promise<void> {
    let stop: Stop = () => {}
    const tooLong = new Promise<never>((_, reject) => {
      stop = env.timer(ENDING_MS, () => reject(new Error(MESSAGES.stillEnding)))
    })
    await Promise.race([end(), tooLong]).finally(() => stop())
  }

  /** Answers what can't be saved, and would be lost. */
  async function closeSave(): Promise<string> {
    if (!maySave()) return ''
    refuseClose()
    memory.closing = true
    try {
      await Promise.all([...endings].map(endInTime))
      refuseClose()
      cancelTimer()
      pass += 1
      store.set({ saveState: 'saving' })
      await saveUntilStill()
      const lost = await Promise.all([...lastTries].map((tryAgain) => tryAgain()))
      if (snapshot() !== memory.lastSaved?.snapshot) await saveUntilStill()
      cancelTimer()
      store.set({ saveState: 'saved' })
      return lost.filter(Boolean).join('\n')
    } finally {
      memory.closing = false
    }
  }

  async function saveUntilStill(): Promise<void> {
    try {
      for (let tries = 0; tries < CLOSE_TRIES; tries++) {
        const state = await settledSnapshot()
        await ops.saveDesktopState(state).catch(() => {
          throw new Error(MESSAGES.notSavedAtClose)
        })
        if (snapshot() === state) return
      }
      throw new Error(MESSAGES.stillChanging)
    } catch (error) {
      saveFailed()
      throw error
    }
  }

  if (desktop) scope.add(desktop.ombrixDesktop.onBeforeClose(closeSave))
  scope.add(() => {
    timer?.()
    preparation?.()
  })

  return {
    persistedSnapshot: snapshot,
    savePending: () => timer !== null || preparation !== null,
    async saveDesktopState(state) {
      saves += 1
      const own = saves
      memory.librarySaved = false
      const answer = await desktop!.ombrixDesktop.saveState(state)
      if (own === saves && answer.ok) {
        memory.librarySaved = true
        memory.lastSaved = { snapshot: state, at: env.wallClock() }
        ops.requestMediaCollection()
      }
      return answer
    },
    async saveAhead(projects, view, show) {
      const { selection: _, ...workspace } = store.get()
      const preparedProjects = prepare(projects, { omitCachedLevels })
      const library = makePersistedState(projects, { ...workspace, ...view }, { preparedProjects })
      const saving = write(library).then(() => {
        try {
          show()
        } catch (error) {
          // The disk holds what the window doesn't want any more.
          beginPass()
          throw error
        }
      })
      ahead = saving
      try {
        await saving
      } finally {
        if (ahead === saving) ahead = null
      }
    },
    async saveNow(force) {
      if (!maySave()) return
      const state = await settledSnapshot()
      const { lastSaved } = memory
      const recent = lastSaved && env.wallClock() - lastSaved.at < CHECKPOINT_MS
      if (lastSaved?.snapshot === state || (!force && recent)) return
      cancelTimer()
      pass += 1
      const own = pass
      store.set({ saveState: 'saving' })
      try {
        await write(state)
        if (own === pass) store.set({ saveState: 'saved' })
      } catch (error) {
        if (own === pass) saveFailed()
        throw error
      }
    },
  }
}
