import { makeId, normalizeNoteTrack, type TextTrackDraft } from '#shared/show/cards'
import { isCell } from '#shared/show/cells/cells'
import { sortModeOf, UNCATEGORIZED } from '#shared/show/order/order'
import { type CellPlacement, insertCueNote } from '#shared/show/places/insert'
import { fixedAsItLooks } from '#shared/show/places/placement'
import type { Project, TextTrack } from '#shared/show/records'
import { makeCategory } from '#shared/show/shows'
import { DEFAULT_NOTE_COLOR, DEFAULT_PROGRAM_COLOR } from '#shared/show/text-content'
import type { Player } from '../player/player'
import { t } from '../text/i18n'
import type { EditingOps } from './ops'
import type { EditingState } from './state'

type TextCueOps = Pick<EditingOps, 'addNote' | 'addProgram' | 'openTextCard'>

const PAPERS = { note: DEFAULT_NOTE_COLOR, program: DEFAULT_PROGRAM_COLOR }

/** Notes and programme sheets: how they come into a show, and where they are written. */
export function createTextCues(player: Player, state: EditingState): TextCueOps {
  const { env, store, library, moments, ops } = player
  moments.on('textCard', (card) => ops.openTextCard(card))
  // A running order that has gone keeps no keys from the show.
  store.watch(
    ({ projects }) => projects,
    () => {
      const open = state.programme.get()
      if (open && !library.track(open.id)) state.programme.set(null)
    },
  )
  // The focus is never taken from a show that has gone on to something else.
  store.watch(
    ({ selection }) => selection.primaryId,
    (id) => id !== state.openedText.get() && state.openedText.set(null),
  )

  const newCard = (kind: TextTrack['kind'], categoryId: string) =>
    normalizeNoteTrack({
      id: makeId(kind),
      kind,
      categoryId,
      color: 'green',
      cardColor: PAPERS[kind],
      importedAt: env.wallClock(),
      ...(kind === 'program' && { programName: t('未命名节目单') }),
    } as TextTrackDraft) as TextTrack

  /** The category of a new card, with the show that has it. */
  function placeFor(project: Project, anchorId: string | undefined): readonly [Project, categoryId: string] {
    const { activeProjectId, activeCategoryId } = store.get()
    // Beside a card without a category it has none either.
    const beside = library.track(anchorId)?.categoryId
    if (beside !== undefined) return [project, beside]
    const open = project.id === activeProjectId ? activeCategoryId : null
    const known = project.categories.find(({ id }) => id === open) ?? project.categories[0]
    if (known) return [project, known.id]
    const category = makeCategory(UNCATEGORIZED)
    return [{ ...project, categories: [category] }, category.id]
  }

  function addTextCue(kind: TextTrack['kind'], afterId?: string, placement?: CellPlacement) {
    const project = library.projectOf(afterId) ?? library.activeProject()
    const { restore, search, activeCategoryId } = store.get()
    if (!project || restore !== 'done') return
    if (placement && !isCell(placement.slot)) return ops.notify('卡片位置过远，请先整理空位后再添加')

    const [show, categoryId] = placeFor(project, afterId)
    const card = newCard(kind, categoryId)
    const fixes = placement !== undefined && sortModeOf(project) !== 'manual' && !search.trim()
    const next = insertCueNote(fixes ? fixedAsItLooks(show) : show, card, afterId ?? null, placement)
    if (!next.tracks.some(({ id }) => id === card.id)) {
      return ops.notify('这个位置没有足够的空间，请先整理空位或选择其他空白格')
    }
    store.batch(() => {
      ops.replaceProject(project, next)
      ops.setActiveProjectId(project.id)
      ops.setActiveCategoryId(activeCategoryId === null ? null : categoryId || null)
      ops.setSearch('')
      ops.selectTrack(card)
      ops.openTextCard(card)
    })
    if (fixes) ops.notify('已按当前位置添加，排列已切换为手动')
  }

  return {
    addNote: (afterId, placement) => addTextCue('note', afterId, placement),
    addProgram: (afterId, placement) => addTextCue('program', afterId, placement),

    openTextCard({ id, kind }) {
      if (kind === 'program') {
        const open = state.programme.get()
        // One that has a window of its own makes room there.
        return state.programme.set(open?.id === id ? null : { id, detached: open?.detached ?? false })
      }
      if (env.preferences.get().inspectorHidden) env.preferences.set({ inspectorHidden: false })
      state.openedText.set(id)
    },
  }
}
