import type { RecordingEdit } from '#shared/recording/records'
import { makeId } from '#shared/show/cards'
import { unwrapAudioResult } from '../media/audio-errors'
import type { Player } from '../player/player'

export interface Destination {
  projectId: string
  /** Empty for a show without categories. */
  categoryId: string
}

export const LOCKED = '请解锁演出或退出多机跟随后加入录音卡'

/** The show takes no new cards, whatever else is going on. */
export function isLocked({ store, guards }: Pick<Player, 'store' | 'guards'>): boolean {
  const { restore, showLocked } = store.get()
  return restore !== 'done' || showLocked || guards.imports() === 'following' || guards.edits()
}

function addingRefusal({ store, guards }: Player): string | null {
  if (store.get().importBusy || guards.imports() === 'transfer') return '请等待当前导入导出任务结束'
  return isLocked({ store, guards }) ? LOCKED : null
}

/** Brings an excerpt of a take into a show; whatever fails, the take stays. */
export async function addRecordingCard(
  player: Player,
  takeId: string,
  edit: RecordingEdit,
  destination: Destination,
): Promise<void> {
  const { ops, store, desktop } = player
  const refusal = addingRefusal(player)
  if (refusal) throw new Error(refusal)
  const project = store.get().projects.find(({ id }) => id === destination.projectId)
  if (!project) throw new Error('目标演出已变更，请重新选择')
  const { categories } = project
  const categoryId = destination.categoryId || categories[0]?.id || makeId('category')
  if (categories.length > 0 && !categories.some(({ id }) => id === categoryId)) {
    throw new Error('目标分类已变更，请重新选择')
  }

  const run = ops.beginImportSession('copying')
  try {
    const before = new Set(project.tracks.map(({ id }) => id))
    await run.session.ready
    const answer = await desktop!.ombrixRecording.exportTake(takeId, edit, {
      importRequestId: run.session.requestId,
    })
    const { canceled, files, errors } = unwrapAudioResult(answer)
    const [file] = files
    if (canceled || !file) throw new Error(errors[0]?.message || '录音导入尚未完成，已保留原始录音')
    await ops.consumeImportResult(run, answer, {
      projectId: project.id,
      categoryId,
      scope: 'category',
      ...(categories.length === 0 && { allowCreateCategory: true }),
    })
    const card = store
      .get()
      .projects.find(({ id }) => id === project.id)
      // A copy may play in its place.
      ?.tracks.find((track) => !before.has(track.id) && (track.originalMediaId ?? track.mediaId) === file.id)
    if (card?.status !== 'ready') throw new Error('录音检查未通过，已保留原始录音')
    await ops.saveNow(true)
    ops.notify(`录音已加入「${project.name}」`)
  } finally {
    await ops.finishImportSession(run)
  }
}
