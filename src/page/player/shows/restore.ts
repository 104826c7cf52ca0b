import { normalizeQuickPlayKey } from '#shared/keyboard/play-keys'
import { normalizeShortcutMap } from '#shared/keyboard/shortcuts'
import { normalizeProjectLyrics } from '#shared/lyrics/card-lyrics'
import { normalizeNoteTrack } from '#shared/show/cards'
import { normalizeTrackSlots } from '#shared/show/cells/category-cells'
import { normalizeProjectMarkerLinks } from '#shared/show/markers/marker-links'
import {
  type AudioTrack,
  isAudioTrack,
  type PersistedState,
  type Project,
  type Track,
} from '#shared/show/records'
import { normalizeGridDimension } from '#shared/show/saved/grid-dimension'
import { isLoadablePersistedState } from '#shared/show/saved/library-check'
import { isValidUiScale, normalizeVolume } from '#shared/show/saved/saved-form'
import { normalizeCueProject } from '#shared/show/shows'
import { formatMoment } from '#shared/text/time'
import { afterProjectPaint } from '../../media/after-paint'
import { restoredTrackTitle } from '../../media/import/import-names'
import { t } from '../../text/i18n'
import type { PlayerCore } from '../core/core'
import { createRestoredChecks, NOT_CONNECTED } from './restored-checks'

/** Where an ordinary browser keeps the library. */
export const LIBRARY_KEY = 'ombrix-state-v1'

export const LIBRARY_UNREADABLE =
  '本地项目读取失败，已暂停自动保存和素材清理以保护原数据。请恢复备份后重新启动软件。'
const OLDER = {
  missing: '没有找到最新的项目文件，已打开备份（保存时间：{0}）。',
  unusable: '最新的项目文件无法使用，已打开备份（保存时间：{0}）。原文件已另存在数据文件夹中。',
}

/** The saved card as the window can use it; it is checked before it may play. */
function restoreTrack(saved: Track, position: number, hasDesktop: boolean): Track {
  if (!isAudioTrack(saved)) return normalizeNoteTrack(saved)
  const { waveform, waveformDetail, error: _, hasPlayed, quickPlayKey, ...rest } = saved
  const ratio = Number(saved.volumeRatio ?? 100)
  const track: AudioTrack = {
    ...rest,
    title: restoredTrackTitle(saved.title, saved.fileName),
    volumeRatio: Number.isFinite(ratio) ? Math.round(Math.min(100, Math.max(0, ratio))) : 100,
    importedAt: saved.importedAt ?? position,
    ...(hasPlayed === true && { hasPlayed }),
    ...(normalizeQuickPlayKey(quickPlayKey) && { quickPlayKey: normalizeQuickPlayKey(quickPlayKey) }),
    // The desktop side keeps the levels of stored media, and gives them again when they are needed.
    ...(!(hasDesktop && saved.mediaId) && { waveform, waveformDetail }),
    // Whatever proved it before has been disproved.
    ...(saved.status === 'error' && { playbackProfile: undefined }),
  }
  const connected = saved.mediaId || (saved.src && !saved.src.startsWith('blob:'))
  return connected
    ? { ...track, status: 'checking' }
    : { ...track, src: undefined, status: 'error', error: NOT_CONNECTED }
}

/** The saved show as the window can use it. */
export function restoreProject(saved: Project, hasDesktop: boolean): Project {
  const tracks = saved.tracks.map((track, at) => restoreTrack(track, at, hasDesktop))
  const project = normalizeCueProject({
    ...saved,
    sortMode: saved.sortMode ?? 'manual',
    categories: Array.isArray(saved.categories) ? saved.categories : [],
    tracks: normalizeTrackSlots(tracks),
  })
  return normalizeProjectMarkerLinks(normalizeProjectLyrics(project))
}

/** What was open when the library was saved, as far as it still exists. */
function restoredView(saved: PersistedState, projects: readonly Project[]) {
  const project = projects.find((one) => one.id === saved.activeProjectId) ?? projects[0]!
  const category = project.categories.find((one) => one.id === saved.activeCategoryId)
  const card = project.tracks.find((one) => one.id === saved.selectedId)
  const shown = card && (!category || card.categoryId === category.id) ? card.id : null
  return {
    activeProjectId: project.id,
    activeCategoryId: category?.id ?? null,
    selection: { primaryId: shown, ids: shown ? [shown] : [] },
  }
}

/** Brings the saved library back: repaired before it is shown, and checked card by card afterwards. */
export function createRestore(core: PlayerCore) {
  const { env, store, desktop, scope, ops } = core
  const checks = createRestoredChecks(core)

  async function load(): Promise<PersistedState | null> {
    const answer = await desktop?.ombrixDesktop.loadState()
    const saved: unknown = answer ? answer.data : JSON.parse(env.storage.get(LIBRARY_KEY) ?? 'null')
    if (answer?.insteadOf) tellOlderVersion(answer.insteadOf, answer.updatedAt)
    if (saved === null || saved === undefined) return null
    if (!isLoadablePersistedState(saved)) throw new Error('not a library')
    return saved
  }

  function tellOlderVersion(insteadOf: keyof typeof OLDER, updatedAt: string | null): void {
    const from = updatedAt ? formatMoment(new Date(updatedAt)) : t('更早')
    ops.notify(t(OLDER[insteadOf], [from]), 'lasting')
  }

  function show(saved: PersistedState): void {
    const projects = saved.projects.map((project) => restoreProject(project, !!desktop))
    checks.begin(projects)
    store.set({
      projects,
      ...restoredView(saved, projects),
      volume: normalizeVolume(saved.volume),
      outputDeviceId: saved.outputDeviceId || 'default',
      uiScale: isValidUiScale(saved.uiScale) ? saved.uiScale : 100,
      columns: normalizeGridDimension(saved.columns),
      gridRows: normalizeGridDimension(saved.gridRows),
      shortcuts: normalizeShortcutMap(saved.shortcuts),
    })
  }

  async function run(): Promise<void> {
    try {
      const saved = await load()
      if (scope.ended) return
      if (saved) {
        show(saved)
        await afterProjectPaint(env)
        if (scope.ended) return
      }
      checks.follow()
      store.set({ restore: 'done' })
      confirmStartup()
    } catch {
      if (scope.ended) return
      store.set({ restore: 'failed', saveState: 'error' })
      ops.notify(LIBRARY_UNREADABLE, 'lasting')
    }
  }

  /** The library is on the screen: what an earlier move of the data left behind may go. */
  function confirmStartup(): void {
    if (!desktop) return
    scope.add(env.frame(() => void desktop.ombrixDesktop.confirmProjectStorageStartup().catch(() => {})))
  }

  return { ...checks.ops, run }
}
