import { makeId } from '#shared/show/cards'
import type { SongInboxItem } from '#shared/songs/records'
import { failureText } from '#shared/text/failure-text'
import { isAudioImportCanceled, unwrapAudioResult } from '../media/audio-errors'
import { batchArrived, checksEnded } from '../media/import/import-progress'
import type { ImportRun } from '../media/import/import-run'
import type { ImportTarget } from '../media/import/import-target'
import type { Player } from '../player/player'
import { t } from '../text/i18n'

export interface SongDestination {
  readonly projectId: string
  /** Without one the show's first, or a new one where the show has none. */
  readonly categoryId?: string | undefined
}

/** Cards of the show can't be added now, as far as another import, a lock or another computer goes. */
export const isLocked = ({ store, guards }: Pick<Player, 'store' | 'guards'>): boolean =>
  store.get().importBusy || guards.imports() !== null || guards.edits()

function targetOf({ store, guards, desktop }: Player, destination: SongDestination): ImportTarget {
  const { restore, importBusy, projects } = store.get()
  const obstacle = guards.imports()
  if (!desktop || restore !== 'done' || importBusy || obstacle === 'transfer' || obstacle === 'dialog') {
    throw new Error('请等待当前导入导出任务完成')
  }
  const project = projects.find(({ id }) => id === destination.projectId)
  if (!project || isLocked({ store, guards })) throw new Error('请先选择可编辑的演出')
  const [first] = project.categories
  return {
    projectId: project.id,
    categoryId: destination.categoryId ?? first?.id ?? makeId('category'),
    scope: 'category',
    ...(!first && { allowCreateCategory: true }),
  }
}

/**
 * Makes cards of songs from phones. A song leaves the inbox last, when the library with its card is saved: whatever
 * breaks off before, the next try finds the song, or its card.
 */
export async function addInboxSongs(
  player: Player,
  inbox: readonly SongInboxItem[],
  ids: readonly string[],
  destination: SongDestination,
): Promise<void> {
  const { ops, store, desktop } = player
  const place = targetOf(player, destination)
  const failures: string[] = []
  const run = ops.beginImportSession('copying')
  const { session } = run
  const hasCard = (id: string) =>
    store.get().projects.some(({ tracks }) => tracks.some((track) => track.id === `inbox-${id}`))
  try {
    await session.ready
    run.counts = batchArrived(run.counts, ids.length, 0)
    for (const id of ids) {
      session.assertActive()
      const target = { ...place, inboxItemId: id }
      ops.validateImportTarget(run, target)
      if (hasCard(id)) run.counts = checksEnded(run.counts, 1)
      else {
        try {
          await makeCard(player, run, target)
        } catch (error) {
          session.assertActive()
          const name = inbox.find((song) => song.id === id)?.name ?? id
          failures.push(`${name} · ${t(failureText(error) || '检查失败')}`)
          run.counts = checksEnded(run.counts, 1)
          continue
        }
      }
      await ops.checkpointImportedMusic()
      session.assertActive()
      await desktop!.ombrixSongTransfer.complete(id, session.requestId)
    }
  } catch (error) {
    // The operator has ended it, and is told how far it came.
    if (!isAudioImportCanceled(error)) throw error
  } finally {
    await ops.finishImportSession(run)
  }
  if (failures.length > 0) throw new Error(failures.join(t('；')))
}

async function makeCard(
  { ops, desktop }: Player,
  run: ImportRun,
  target: ImportTarget & { readonly inboxItemId: string },
): Promise<void> {
  run.show({ phase: 'copying' })
  const answer = unwrapAudioResult(
    await desktop!.ombrixSongTransfer.importFile(target.inboxItemId, {
      importRequestId: run.session.requestId,
    }),
  )
  run.session.assertActive()
  const [file] = answer.files
  if (answer.canceled || !file) throw new Error(answer.errors[0]?.message || '音频复制未完成')
  run.show({ phase: 'checking', fileName: file.fileName })
  await ops.insertImportedFiles(run, target, answer)
}
