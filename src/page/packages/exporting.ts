/*
 * Runs the export dialog and the two ways out of it: a package with shows and settings, or a
 * folder with the music alone. Opening the dialog takes a snapshot of the library and asks the
 * desktop half for a preview; both exports then pick their shows from that snapshot by position.
 * The work goes through `run`, which supplies a transfer id and an abort signal. A package export
 * gives the snapshot up before it starts, while a folder export keeps it, so that a canceled or
 * failed attempt can return to the dialog.
 */
import type {
  MusicFolderOptions,
  PackageSelection,
  ShowExportContent,
  ShowExportPayload,
} from '#shared/packages/records'
import type { GeneralSettings } from '#shared/packages/settings'
import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'
import { failureText } from '#shared/text/failure-text'
import { patched } from '#shared/values'
import type { Packaging } from './packaging'
import { CLOSED } from './state'

/**
 * Applied for the preview only; the package export sends the cards as the snapshot holds them.
 */
const WITHOUT_LEVELS: Partial<AudioTrack> = {
  waveform: undefined,
  waveformDetail: undefined,
  src: undefined,
  originalSrc: undefined,
}

/** The shows without what a preview doesn't need: waveforms are most of their size. */
function compactShowExportProjects(projects: readonly Project[]): readonly Project[] {
  // Builds new project objects and track lists, because the snapshot still needs the full ones for
  // the export.
  return projects.map((project) => ({
    ...project,
    tracks: project.tracks.map((card) =>
      isAudioTrack(card) ? patched<AudioTrack>(card, WITHOUT_LEVELS) : card,
    ),
  }))
}

/** The shows as one text, which the desktop half hands on without reading it. */
function createShowExportPayload({
  projects,
  general,
}: ShowExportContent): Omit<ShowExportPayload, 'transferId'> {
  // Count and first name stand beside `json`, so they can be had without parsing it. The caller
  // adds the transfer id.
  return {
    version: 1,
    projectCount: projects.length,
    firstProjectName: projects[0]?.name ?? '',
    json: JSON.stringify({ projects, general }),
  }
}

export interface ShowExports {
  /** The export button. */
  prepareShowExport(): Promise<void>
  exportActiveShow(selection: PackageSelection): Promise<void>
  exportMusicFolder(options: MusicFolderOptions, projectIndices: readonly number[]): Promise<void>
  /** Forgets what was to be exported. */
  close(): void
}

/** Writes shows into a package, or their music into a folder. */
export function createExports({ player, set, fail, occupied, run }: Packaging): ShowExports {
  const { store, env, guards, ops } = player
  const desktop = player.desktop?.ombrixDesktop
  /** What is exported is the library as it was when the dialog opened, whatever is edited meanwhile. */
  let snapshot: ShowExportContent | null = null

  // The settings live in two places: the preferences in `env`, the rest in the store.
  const generalSettings = (): GeneralSettings => {
    const { shortcuts, uiScale, columns, gridRows } = store.get()
    return { uiPreferences: env.preferences.get(), shortcuts, uiScale, columns, gridRows }
  }

  // Returns null when the export must not go on. Without a snapshot that is silent; a bad
  // selection also sets an error for the dialog.
  function selectedExportProjects(indices: readonly number[]): readonly Project[] | null {
    const projects = snapshot?.projects
    if (!projects) return null
    const chosen = new Set(indices)
    if (chosen.size === 0) {
      set({ error: '请至少选择一个要导出的演出。' })
      return null
    }
    // A repeated index makes the set smaller than the list: [0, 0] gives 1 against 2 and is
    // refused. So is 5 when there are three shows.
    if (chosen.size !== indices.length || indices.some((index) => !projects[index])) {
      set({ error: '演出选择无效，请重新选择要导出的演出。' })
      return null
    }
    // Filtering the snapshot gives library order: a selection of [2, 0] exports show 0 first.
    return projects.filter((_, index) => chosen.has(index))
  }

  const close = () => {
    snapshot = null
    set(CLOSED)
  }

  return {
    close,

    async prepareShowExport() {
      if (!desktop || occupied() || store.get().importBusy) return
      if (guards.busy()) return ops.notify('请等待音频处理完成后再导出演出包。')
      // Holds the store's own project list, not a copy, so it stays as it was only while edits
      // replace that list instead of changing it in place.
      const content = { projects: store.get().projects, general: generalSettings() }
      snapshot = content
      set({ mode: 'export', preview: null, error: '', folderDraft: null })
      await run('preview', async ({ id, signal }) => {
        try {
          const { projects, sections } = await desktop.previewShowExport(
            compactShowExportProjects(content.projects),
            { general: content.general, transferId: id },
          )
          // An answer that arrives after an abort must not fill a dialog that has moved on.
          if (!signal.aborted) set({ preview: { key: `export-${env.wallClock()}`, projects, sections } })
        } catch (error) {
          if (!signal.aborted) fail(failureText(error) || '无法读取演出内容，请重试。')
        }
      })
    },

    async exportActiveShow({ projectIndices }) {
      if (!desktop || !snapshot || occupied()) return
      if (guards.busy()) return set({ error: '请等待音频处理完成后再导入或导出演出包。' })
      const projects = selectedExportProjects(projectIndices)
      if (!projects) return
      // Taken out before the snapshot is dropped, since the payload is built later, inside `run`.
      // From here on a second call ends at the check above, and a failure is told as a notice
      // because there is no dialog to return to.
      const { general } = snapshot
      snapshot = null
      set({ mode: null, preview: null })
      await run('export', async ({ id, signal }) => {
        try {
          const payload = createShowExportPayload({ projects, general })
          const answer = await desktop.exportShow({ ...payload, transferId: id })
          if (answer.canceled) return
          const { projectCount, trackCount } = answer
          ops.notify(`已完整导出 ${projectCount} 个演出，共 ${trackCount} 首音乐`)
        } catch (error) {
          if (signal.aborted) return
          const reason = failureText(error)
          ops.notify(reason ? `演出导出失败：${reason}` : '演出导出失败，请检查磁盘空间', 'error')
        }
      })
    },

    async exportMusicFolder({ folderName, audioMode }, projectIndices) {
      if (!desktop || !snapshot || occupied()) return
      if (guards.busy()) return set({ error: '请等待音频处理完成后再导出音乐文件夹。' })
      const projects = selectedExportProjects(projectIndices)
      if (!projects) return
      // The snapshot stays, and the draft keeps name, audio mode and a copy of the indices for a
      // return to the dialog.
      set({
        mode: null,
        error: '',
        folderDraft: { folderName, audioMode, projectIndices: [...projectIndices] },
      })
      await run('folder', async ({ id, signal }) => {
        try {
          const options = { folderName, audioMode, transferId: id }
          const answer = await desktop.exportMusicFolder(projects, options)
          // Canceled without an abort brings the dialog back; with an abort the whole export is
          // over and the snapshot goes too.
          if (answer.canceled) return signal.aborted ? close() : set({ mode: 'export' })
          ops.notify(`已导出 ${answer.fileCount} 份音频文件。`)
          close()
        } catch (error) {
          if (signal.aborted) return close()
          const reason = failureText(error)
          // After a real failure the dialog reopens with snapshot and draft intact, so the
          // operator can try again.
          set({ mode: 'export' })
          fail(
            reason ? `音乐文件夹导出失败：${reason}` : '音乐文件夹导出失败，请检查磁盘空间和保存位置权限。',
          )
        }
      })
    },
  }
}
