/*
 * Takes shows from a package into the library in two steps: a preview that leaves the package
 * unpacked on the desktop side under a token, and an import that redeems this token with the
 * operator's selection. After the import the shows are added first, then the chosen settings are
 * applied, and last the tracks are checked, which can be aborted without losing the shows. The
 * token also tells a failure apart: while it is held, the dialog can return for another attempt;
 * once it is gone, only a notice is left.
 */
import { normalizeOutputFx } from '#shared/audio/output-fx'
import { normalizeShortcutMap } from '#shared/keyboard/shortcuts'
import type { DropHandle } from '#shared/media/bridge'
import type { PackageSelection, ShowImportResult } from '#shared/packages/records'
import type { ImportedSettings } from '#shared/packages/settings'
import { MAX_SCHEDULE_RULES, type ScheduleSettings } from '#shared/schedule/records'
import { isAudioTrack, type Project } from '#shared/show/records'
import { normalizeGridDimension } from '#shared/show/saved/grid-dimension'
import { isValidUiScale } from '#shared/show/saved/saved-form'
import { failureText } from '#shared/text/failure-text'
import type { OutputEffects } from '../effects/output-fx'
import type { SelectionRecord } from '../player/core/state'
import { restoreProject } from '../player/shows/restore'
import type { Schedule } from '../schedule/schedule'
import { defaultName } from '../text/i18n'
import type { Packaging } from './packaging'
import type { TransferSession } from './transfer-session'

/** Sections that change settings of this computer; the others come with the cards. */
const LOCAL_SECTIONS = new Set(['general', 'outputFx', 'schedule'])

/** Whose settings come with a show. */
export interface PackageSubjects {
  readonly effects: OutputEffects
  readonly schedule: Schedule
}

/**
 * The answer of an import that went through, the only one that `merge` accepts.
 */
type Imported = Extract<ShowImportResult, { canceled: false }>

export interface ShowImports {
  /** The import button. */
  handleImportShow(): void
  /** Looks into a dropped package, or into one that the operator chooses. */
  pickShowPackage(source?: DropHandle): Promise<void>
  importCompleteShow(selection: PackageSelection): Promise<void>
  /** Discards what was to be imported. */
  close(): void
}

/** Reads shows out of a package and adds them to the library. */
export function createImports(
  { player, state, set, fail, occupied, closing, run }: Packaging,
  { effects, schedule }: PackageSubjects,
): ShowImports {
  const { store, env, guards, ops } = player
  const desktop = player.desktop?.ombrixDesktop
  /** Names the package that the desktop half keeps unpacked for this window. */
  let token: string | null = null

  // Nobody waits for this and a failure is ignored; without a token it does nothing.
  const discard = (unwanted: string | null) => {
    if (unwanted) desktop?.cancelShowImport(unwanted).catch(() => {})
  }

  // The first reason that applies is the one shown. Playing music stands in the way only when
  // settings of this computer would change; shows alone can be added during playback.
  function refusalOf(changesSettings: boolean): string | null {
    if (store.get().showLocked) return '演出锁已开启，解锁后才能导入演出包'
    if (guards.busy()) return '请等待音频处理完成后再导入或导出演出包。'
    if (guards.sound()) return '请先退出多机跟随或时间码跟随，再导入演出与设置。'
    return changesSettings && ops.isAnyCardInUse()
      ? '当前有音乐正在播放。请先停止播放再导入本机设置，或取消基础设置、FX 和定时计划，仅导入演出内容。'
      : null
  }

  // A section that is absent leaves its settings untouched. Shortcuts, grid and effects are
  // normalized before use, and a scale that isn't valid becomes 100.
  function applySettings({ general, outputFx, schedule: plans }: ImportedSettings): void {
    if (general) {
      const { uiPreferences, shortcuts, uiScale, columns, gridRows } = general
      env.preferences.set(uiPreferences)
      store.set({
        shortcuts: normalizeShortcutMap(shortcuts),
        uiScale: isValidUiScale(uiScale) ? uiScale : 100,
        columns: normalizeGridDimension(columns),
        gridRows: normalizeGridDimension(gridRows),
      })
    }
    if (outputFx) effects.changeOutputFx(() => normalizeOutputFx(outputFx))
    if (plans) addPlans(plans)
  }

  /** Behind those of this computer. What one side's switch kept silent stays so when the other's is on. */
  function addPlans(imported: ScheduleSettings): void {
    // Rules of a side whose switch differs from the common one are copied as disabled. If the own
    // plans are off with 3 rules and the imported ones on with 2, the result is on: the own 3 come
    // first, all disabled, and the imported 2 keep their state.
    const { value: own, known } = schedule.plans.get()
    const enabled = own.enabled || imported.enabled
    const rules = [own, imported].flatMap((plans) =>
      plans.enabled === enabled ? plans.rules : plans.rules.map((rule) => ({ ...rule, enabled: false })),
    )
    // The plans are added whole or not at all: nothing changes while the own ones aren't known, or
    // when the sum exceeds the limit. A sum equal to the limit still fits.
    if (!known) {
      ops.notify('定时计划保存失败，请重新设置', 'error')
    } else if (rules.length > MAX_SCHEDULE_RULES) {
      ops.notify('演出已导入，定时计划未追加：本机计划总数将超过 128 条，请整理后重新导入计划。', 'error')
    } else {
      schedule.change({ enabled, rules })
    }
  }

  // `before` is the selection from before the import began; `addShows` needs it to see whether the
  // operator has done something since.
  async function merge(answer: Imported, session: TransferSession, before: SelectionRecord): Promise<void> {
    const shows = addShows(answer.projects, before)
    applySettings(answer.importedSettings)
    // The checks can take minutes, and no setting changes any more.
    set({ importsSettings: false })
    // Checks the shows as they were added, not those in the answer, since adding them changes
    // names and cards.
    await ops.verifyRestoredTracks(
      shows.flatMap(({ tracks }) => tracks),
      {
        transfer: session,
        onProgress: (done, total) =>
          set({
            progress: {
              ...{ operation: 'import', phase: 'checking', done, total },
              ...{ transferId: session.id, cancellable: true },
            },
          }),
        // The end of the task isn't confirmed here, so the state says canceling and the operator
        // is asked to cancel once more.
        onUnconfirmed() {
          set({ canceling: true })
          ops.notify('任务结束状态尚未确认，请点击再次确认取消；已恢复的演出会保留。', 'error')
        },
      },
    )
    // Stopping ends the checks only. While the window's part is closing, even the notice is left
    // out.
    if (session.signal.aborted) {
      if (!closing()) ops.notify('已停止后续检查，已恢复的演出会保留，曲目可在播放时继续检查。')
      return
    }
    const { trackCount } = answer
    ops.notify(
      shows.length > 1
        ? `已恢复 ${shows.length} 个演出，共 ${trackCount} 首音乐`
        : `演出“${defaultName(shows[0]!.name)}”已恢复，共 ${trackCount} 首音乐`,
    )
  }

  /** The library holds them before anything else happens to them. */
  function addShows(imported: readonly Project[], before: SelectionRecord): readonly Project[] {
    const { projects, showLocked, selection } = store.get()
    const names = new Set(projects.map(({ name }) => name))
    const shows = imported.map((project) => {
      // An audio card comes in without its played mark, so what was played elsewhere doesn't count
      // as played here; other cards pass unchanged.
      const tracks = project.tracks.map((card) => {
        if (!isAudioTrack(card)) return card
        const { hasPlayed: _, ...fresh } = card
        return fresh
      })
      return restoreProject({ ...project, name: freeName(project.name, names), tracks }, true)
    })
    // There must be at least one show, here and in the notice of `merge`.
    const first = shows[0]!
    // One batch, so that the new shows and the move to the first of them reach the store's
    // listeners together. The shows are added in any case; only the move can be skipped.
    store.batch(() => {
      store.set({ projects: [...projects, ...shows] })
      // Who has locked the show or selected a card meanwhile is performing: the next Enter is theirs.
      if (showLocked || guards.commands() || selection !== before) return
      // A first show without cards gives an empty selection rather than one with a missing id.
      const card = first.tracks[0]?.id ?? null
      ops.setActiveProjectId(first.id)
      store.set({ activeCategoryId: null, selection: { primaryId: card, ids: card ? [card] : [] } })
    })
    return shows
  }

  return {
    close() {
      discard(token)
      token = null
    },

    handleImportShow() {
      if (!desktop || occupied() || store.get().showLocked) return
      set({ mode: 'import', preview: null, error: '', hidden: false })
    },

    async pickShowPackage(source) {
      if (!desktop || occupied() || store.get().importBusy) return
      set({ mode: 'import', error: '' })
      await run('preview', async ({ id, signal }) => {
        try {
          const answer = await desktop.previewShowImport(source ?? null, { transferId: id })
          if (answer.canceled) return
          // The abort came after the package was unpacked. Its token was never kept, so it has to
          // be given back here; `close` couldn't do it.
          if (signal.aborted) {
            await desktop.cancelShowImport(answer.previewToken).catch(() => {})
            return
          }
          const { previewToken, fileName, projects, sections } = answer
          if (projects.length === 0) throw new Error('演出包中没有可导入的演出。')
          // The desktop half has discarded the one before.
          token = previewToken
          set({ preview: { key: previewToken, fileName, projects, sections } })
        } catch (error) {
          if (!signal.aborted) fail(failureText(error) || '演出包读取失败，请重新选择文件。')
        }
      })
    },

    async importCompleteShow(selection) {
      if (!desktop || !token || occupied()) return
      const importsSettings = selection.settingsSections.some((id) => LOCAL_SECTIONS.has(id))
      const refusal = refusalOf(importsSettings)
      if (refusal) return set({ error: refusal })
      // Copied because `close` can clear the shared variable while the import is on its way.
      const previewToken = token
      // Read before the import starts and compared by identity later, so any new selection record
      // counts as an action of the operator.
      const before = store.get().selection
      set({ mode: null, error: '', importsSettings })
      await run('import', async (session) => {
        try {
          const answer = await desktop.importShow({ ...selection, previewToken, transferId: session.id })
          // Cleared as soon as the desktop half has answered, before anything is merged, so that
          // an error in `merge` isn't taken for one that allows another attempt.
          token = null
          set({ preview: null })
          if (!answer.canceled) await merge(answer, session, before)
        } catch (error) {
          if (session.signal.aborted) return
          const reason = failureText(error) || '演出导入失败，压缩包可能已损坏'
          // Without a token there is nothing to try again with, so the dialog stays closed.
          if (!token) return ops.notify(`演出导入失败：${reason}`, 'error')
          const { preview } = state.get()
          // What was not wanted must not come with the next attempt.
          set({ mode: 'import', preview: preview && { ...preview, selection } })
          fail(reason)
        }
      })
    },
  }
}

/** The name itself, or with the first number from 2 on that makes it free; it is taken from then on. */
function freeName(name: string, taken: Set<string>): string {
  // With "A" and "A 2" taken, "A" becomes "A 3". As each result is added to the set, two shows
  // called "B" in one package become "B" and "B 2".
  let free = name
  for (let number = 2; taken.has(free); number += 1) free = `${name} ${number}`
  taken.add(free)
  return free
}
