import { makeId } from '#shared/show/cards'
import { withNewIdentifiers } from '#shared/show/places/new-identifiers'
import type { Project } from '#shared/show/records'
import { writingMark } from '#shared/sync/writing'
import { uniqueName } from '#shared/text/unique-name'
import type { Player } from '../../player/player'
import { defaultName, t } from '../../text/i18n'

/** Keeps a show as it is, as a copy, since the host's is about to change it. Fails when the copy can't be saved. */
export async function keepCopy({ ops, store }: Player, project: Project): Promise<void> {
  const { projects, activeCategoryId, selection } = store.get()
  const { syncMirror: _mirror, keptWriting: _mark, ...own } = withNewIdentifiers(project, makeId)
  const name = uniqueName(
    t('{0}（跟随前）', [defaultName(project.name)]),
    projects.map((one) => one.name),
  )
  const copy = { ...own, name }
  const keptWriting = writingMark(project)
  const withCopy = () => [
    ...store.get().projects.map((one) => (one.id === project.id ? { ...one, keptWriting } : one)),
    copy,
  ]
  await ops.saveAhead(withCopy(), { activeCategoryId, selectedId: selection.primaryId }, () =>
    store.set({ projects: withCopy() }),
  )
  ops.notify(`主机的文字将替换本机的，原演出已保留为“${name}”`)
}
