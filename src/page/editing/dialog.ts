/*
 * Keeps the single edit dialog: a request is put into the `dialog` observable, changed there while
 * it is open, and carried out when it is submitted. `submit` hands the request to the code for
 * shows, categories or cards, and the answer decides what follows: null closes the dialog, a text
 * keeps it open as its error. The edit lock is asked both on opening and on submitting. While a
 * request is being carried out the dialog is busy, and changing, submitting and closing do
 * nothing.
 */
import { cueLabel } from '#shared/show/cards'
import type { Player } from '../player/player'
import { editCategories } from './categories'
import { createDeletion, isAbnormal } from './deletion'
import type { EditDialogState } from './dialog-state'
import type { Answer } from './edit-answer'
import type { EditingOps } from './ops'
import { editShows } from './shows'
import type { EditingState } from './state'

type DialogOps = Pick<
  EditingOps,
  | 'openProjectDialog'
  | 'openCategoryDialog'
  | 'requestDeleteTracks'
  | 'requestDeleteSelectedTracks'
  | 'requestDeleteAbnormalTracks'
  | 'changeDialog'
  | 'submitDialog'
  | 'closeDialog'
>

const LOCKED = '演出锁已开启，解锁后才能修改项目'
const LED = '多机跟随中，请从主机操作，或先退出跟随。'

/** The dialog that names, renames and deletes: how it is opened, and what its confirmation does. */
export function createDialogs(player: Player, { dialog }: EditingState): DialogOps {
  const { store, library, guards, following, ops } = player
  // The words for following are used only when the show's own lock is off. With both on, the show
  // lock is named.
  const lockWords = () => (following.locked.get() && !store.get().showLocked ? LED : LOCKED)
  const deletion = createDeletion(player)

  function openDialog(request: EditDialogState): void {
    if (guards.edits()) ops.notify(lockWords())
    else dialog.set({ request, error: '', busy: false })
  }

  function submit(request: EditDialogState): Answer | Promise<Answer> {
    // The lock may have come on behind the open dialog.
    if (guards.edits()) return lockWords()
    // Only requests with a text field are tested; a card deletion has no `value` and passes on.
    if ('value' in request && request.value.trim() === '') return '名称不能为空'
    switch (request.kind) {
      case 'project':
        return editShows(player, request)
      case 'category':
        return editCategories(player, deletion, request)
      case 'track':
        return deletion.deleteSelectedTracks(request)
    }
  }

  return {
    openProjectDialog(mode, project) {
      if (mode === 'create') return openDialog({ kind: 'project', mode, value: '' })
      if (!project) return
      // `targetName` keeps the name from the moment of the question, while `value` changes as the
      // operator types.
      const target = { targetId: project.id, targetName: project.name }
      openDialog({ kind: 'project', mode, value: project.name, ...target })
    },

    openCategoryDialog(mode, category) {
      if (mode === 'create') return openDialog({ kind: 'category', mode, value: '', isStandby: false })
      if (!category) return
      const target = {
        projectId: store.get().activeProjectId,
        targetId: category.id,
        targetName: category.name,
      }
      // A deletion starts with the cards being kept; taking them along has to be ticked each time.
      openDialog(
        mode === 'rename'
          ? { kind: 'category', mode, value: category.name, ...target }
          : { kind: 'category', mode, deleteCategoryTracks: false, ...target },
      )
    },

    requestDeleteTracks(ids) {
      const wanted = new Set(ids)
      // Filtering the show's tracks drops ids that no longer exist, makes doubled ids harmless and
      // puts the targets in the order of the show.
      const cards = library.activeProject()?.tracks.filter(({ id }) => wanted.has(id)) ?? []
      const { primaryId } = store.get().selection
      // The primary card gives its name to the question if it is among the targets, otherwise the
      // first target does. For `b` and `c` with `c` primary the name is that of `c`.
      const meant = cards.find(({ id }) => id === primaryId) ?? cards[0]
      if (!meant) return
      openDialog({
        kind: 'track',
        mode: 'delete',
        targetIds: cards.map(({ id }) => id),
        targetName: cueLabel(meant),
        abnormalOnly: false,
      })
    },

    requestDeleteSelectedTracks: () => ops.requestDeleteTracks(store.get().selection.ids),

    requestDeleteAbnormalTracks() {
      const project = library.activeProject()
      const cards = project?.tracks.filter((card) => isAbnormal(player, card)) ?? []
      const { importBusy, restore } = store.get()
      // Does nothing, without a word, during an import, before the library is restored or when no
      // card is broken. `deleteSelectedTracks` tests the cards again, as they may recover under
      // the open question.
      if (!project || importBusy || restore !== 'done' || cards.length === 0) return
      openDialog({
        kind: 'track',
        mode: 'delete',
        targetIds: cards.map(({ id }) => id),
        targetName: project.name,
        abnormalOnly: true,
      })
    },

    changeDialog(patch) {
      const open = dialog.get()
      if (!open || open.busy) return
      const request = { ...open.request, ...patch } as EditDialogState
      // A new name makes the old error out of date, so it is cleared. The standby option has no
      // bearing on a complaint about the name and leaves it standing.
      dialog.set({ ...open, request, error: 'isStandby' in patch ? open.error : '' })
    },

    async submitDialog() {
      const open = dialog.get()
      if (!open || open.busy) return
      // Set before the first wait, so a second confirmation finds the dialog busy and cannot start
      // the same work twice.
      dialog.set({ ...open, busy: true })
      let error: Answer = ''
      try {
        error = await submit(open.request)
      } finally {
        // `open` was read before busy was set, so spreading it makes the dialog usable again. If
        // `submit` throws, `error` is still empty: the dialog stays open without a text, and the
        // exception goes on to the caller.
        dialog.set(error === null ? null : { ...open, error })
      }
    },

    closeDialog() {
      if (!dialog.get()?.busy) dialog.set(null)
    },
  }
}
