import { useMemo } from 'react'
import type { Track } from '#shared/show/records'
import { useDerived, usePlayerState } from '../../player/use-player'

export const SCOPES = {
  library: '全库',
  show: '当前演出',
  category: '当前分类',
  selected: '选中曲目',
} as const

export type Scope = keyof typeof SCOPES

/** Every card of the library, and those of the scope. */
export function useScopedTracks(scope: Scope): { tracks: readonly Track[]; scoped: readonly Track[] } {
  const projects = usePlayerState((state) => state.projects)
  const categoryId = usePlayerState((state) => state.activeCategoryId)
  const show = useDerived((derived) => derived.activeProject())
  const selected = useDerived((derived) => derived.readSelection()).tracks
  const tracks = useMemo(() => projects.flatMap((project) => project.tracks), [projects])
  const scoped = useMemo(() => {
    if (scope === 'library') return tracks
    if (scope === 'selected') return selected
    const all = show?.tracks ?? []
    const whole = scope === 'show' || categoryId === null
    return whole ? all : all.filter((track) => track.categoryId === categoryId)
  }, [scope, tracks, selected, show, categoryId])
  return { tracks, scoped }
}
