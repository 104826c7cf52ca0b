import { observable } from '#shared/observable'
import { cueLabel } from '#shared/show/cards'
import type { Project, Track } from '#shared/show/records'
import { withoutCards } from '#shared/show/removal'
import type { Player } from '../player/player'
import type { CardDeletion, CategoryDeletion } from './dialog-state'
import type { Answer } from './edit-answer'

const NOT_RESTORED = '项目尚未安全恢复，已暂停删除以保护原数据'
const NOT_SAVED = '删除前无法安全保存项目，已取消删除以保护音乐素材'
const NO_CARDS: ReadonlySet<string> = new Set()

/** What leaves a show, and what is said when it has gone. */
interface Removal {
  readonly project: Project
  readonly cards: readonly Track[]
  readonly categoryId?: string
  readonly notice: string
}

/**
 * Deletes cards for good. The library without them is on the disk before anything of them is let go: a failed
 * write, or the end of the program at any moment, leaves all of them or none.
 */
export function createDeletion(player: Player) {
  const { store, library, guards, ops } = player

  /** The cards of a category that is on its way out: none of them starts any more. */
  const leaving = observable(NO_CARDS)
  guards.add(
    {
      start: ({ id }) => (leaving.get().has(id) ? {} : null),
      close: () => (leaving.get() === NO_CARDS ? null : '正在删除分类，请等待保存完成后再关闭窗口'),
    },
    [leaving],
  )

  async function remove({ project, cards, categoryId, notice }: Removal): Promise<Answer> {
    const ids = new Set(cards.map(({ id }) => id))
    const without = () =>
      store.get().projects.map((one) => (one.id === project.id ? withoutCards(one, ids, categoryId) : one))
    /** What stays selected and open. Asked again after the write, when the operator may have gone on. */
    const view = () => {
      const { selection, activeCategoryId } = store.get()
      const left = selection.ids.filter((id) => !ids.has(id))
      const primaryId = left.find((id) => id === selection.primaryId) ?? left[0] ?? null
      return {
        selection: left.length < selection.ids.length ? { primaryId, ids: left } : selection,
        activeCategoryId: activeCategoryId === categoryId ? null : activeCategoryId,
      }
    }
    const show = () =>
      store.batch(() => {
        ops.letCardsGo([...ids])
        store.set({ projects: without(), ...view() })
      })
    const { selection, activeCategoryId } = view()
    try {
      await ops.saveAhead(without(), { activeCategoryId, selectedId: selection.primaryId }, show)
    } catch {
      ops.notify(NOT_SAVED, 'error')
      return ''
    }
    releaseAddresses(player, cards)
    ops.notify(notice)
    ops.collectMedia().catch(() => ops.notify('音乐已删除，未使用素材将在下次自动清理'))
    return null
  }

  const refused = () => {
    if (store.get().restore === 'done') return false
    ops.notify(NOT_RESTORED, 'error')
    return true
  }

  return {
    async deleteSelectedTracks({ targetIds, abnormalOnly }: CardDeletion): Promise<Answer> {
      if (refused()) return ''
      if (abnormalOnly && store.get().importBusy) return '请等待导入完成后再删除异常素材'
      const project = library.activeProject()
      const wanted = new Set(targetIds)
      const cards = project?.tracks.filter(
        (card) => wanted.has(card.id) && (!abnormalOnly || isAbnormal(player, card)),
      )
      if (!project || !cards?.length) {
        if (!abnormalOnly) return '已选音乐不存在，可能已被移除'
        ops.notify('异常素材已恢复或被移除，无需删除')
        return null
      }
      const notice = abnormalOnly
        ? `已删除 ${cards.length} 项异常素材`
        : cards.length > 1
          ? `已删除所选 ${cards.length} 首音乐`
          : `已删除“${cueLabel(cards[0]!)}”`
      return remove({ project, cards, notice })
    },

    /** With all its cards. */
    async deleteCategory(project: Project, { targetId: categoryId }: CategoryDeletion): Promise<Answer> {
      if (refused()) return ''
      const cards = project.tracks.filter((card) => card.categoryId === categoryId)
      if (cards.some(({ id }) => ops.isCardInUse(id))) {
        return '分类内有音乐正在播放或准备播放，请停止后再同时删除卡片'
      }
      leaving.set(new Set(cards.map(({ id }) => id)))
      try {
        return await remove({
          project,
          cards,
          categoryId,
          notice: `已删除分类及其中的 ${cards.length} 张卡片`,
        })
      } finally {
        leaving.set(NO_CARDS)
      }
    },
  }
}

/** Its file is broken, and nothing of it is heard. */
export function isAbnormal({ store, ops }: Player, card: Track): boolean {
  return card.status === 'error' && !store.get().playingIds.includes(card.id) && !ops.isCardInUse(card.id)
}

/** Files that an ordinary browser holds in memory, as soon as no card can play them any more. */
function releaseAddresses({ store }: Player, gone: readonly Track[]): void {
  const { projects, clipboard } = store.get()
  const cards = [...projects.flatMap((project) => project.tracks), ...(clipboard?.tracks ?? [])]
  const used = new Set(cards.map(({ src }) => src))
  for (const { src } of gone) if (src?.startsWith('blob:') && !used.has(src)) URL.revokeObjectURL(src)
}
