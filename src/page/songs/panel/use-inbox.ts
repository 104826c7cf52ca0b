import { useState } from 'react'
import type { SongInboxItem } from '#shared/songs/records'
import { usePlayer, usePlayerState } from '../../player/use-player'
import { useObservable } from '../../use-observable'

const NONE: readonly SongInboxItem[] = []

/** What has arrived, and what the operator has chosen for it while the panel is open. */
export function useInbox() {
  const { songs } = usePlayer()
  const items = useObservable(songs.state, (state) => state?.inbox ?? NONE)
  const destination = useDestination()
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const selected = items.filter(({ id }) => chosen.has(id)).map(({ id }) => id)
  return {
    items,
    destination,
    /** Of the songs that are still there. */
    selected,
    select: (ids: readonly string[]) => setChosen(new Set(ids)),
  }
}

/** At first what is in view; a show that has gone since has to be chosen anew. */
function useDestination() {
  const { store } = usePlayer()
  const projects = usePlayerState((state) => state.projects)
  const [wanted, choose] = useState(() => {
    const { activeProjectId, activeCategoryId } = store.get()
    return { projectId: activeProjectId, categoryId: activeCategoryId }
  })
  const project = projects.find(({ id }) => id === wanted.projectId)
  const categories = project?.categories ?? []
  const category = categories.find(({ id }) => id === wanted.categoryId) ?? categories[0]
  return { projects, project, category, choose }
}

export type InboxChoice = ReturnType<typeof useInbox>
