import { type DragEvent, useCallback, useMemo } from 'react'
import type { Category, Track } from '#shared/show/records'
import { Inspector } from '../editing/inspector/inspector'
import { Sidebar } from '../library/frame/sidebar'
import { useDerived, useGuards, useOutputChoices, usePlayer, usePlayerState } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { useObservable } from '../use-observable'
import { ProFooterShortcuts } from './footer/feature-row'
import { WorkspaceFooter } from './footer/footer'
import { ShowDurationControl } from './footer/show-duration-control'

const NO_CATEGORIES: readonly Category[] = []
const NO_TRACKS: readonly Track[] = []
/** Always the same element: the footer is not drawn again for it. */
const PRO_CONTROLS = <ProFooterShortcuts />

/** Joins the sidebar to the Player. */
export function SidebarPanel() {
  const { ops } = usePlayer()
  const project = useDerived((derived) => derived.activeProject())
  const dropFiles = useCallback((event: DragEvent) => void ops.onDrop(event, true), [ops])
  return (
    <Sidebar
      projects={usePlayerState((state) => state.projects)}
      activeProjectId={usePlayerState((state) => state.activeProjectId)}
      activeCategoryId={usePlayerState((state) => state.activeCategoryId)}
      categories={project?.categories ?? NO_CATEGORIES}
      tracks={project?.tracks ?? NO_TRACKS}
      playingIds={usePlayerState((state) => state.playingIds)}
      showLocked={useGuards((guards) => guards.edits())}
      onChooseProject={ops.chooseProject}
      onChooseCategory={ops.chooseCategory}
      onProjectDialog={ops.openProjectDialog}
      onCategoryDialog={ops.openCategoryDialog}
      onReorderProject={ops.reorderProjects}
      onReorderCategory={ops.reorderCategories}
      onDropTracks={ops.dropTracksToSidebar}
      onDropCategoryFiles={dropFiles}
      onOpenSettings={ops.openSettings}
    />
  )
}

/** Joins the inspector to the Player. */
export function InspectorPanel() {
  const { library, editing } = usePlayer()
  const { selected, tracks } = useDerived((derived) => derived.readSelection())
  const pinnedId = useObservable(editing.pinnedProgram)
  const pinned = usePlayerState(() => library.track(pinnedId))
  const card = pinned ?? selected ?? undefined
  const category = useDerived((derived) =>
    derived.activeProject()?.categories.find(({ id }) => id === card?.categoryId),
  )
  return (
    <Inspector
      card={card}
      cards={useMemo(() => (pinned ? [pinned] : tracks), [pinned, tracks])}
      category={category}
      locked={useGuards((guards) => guards.edits())}
      pinned={pinned !== undefined}
    />
  )
}

/** Joins the footer to the Player. */
export function FooterPanel() {
  const { ops, outputs } = usePlayer()
  const { durationStatsEnabled } = useUiPreferences()
  const outputDeviceId = usePlayerState((state) => state.outputDeviceId)
  return (
    <WorkspaceFooter
      proControls={PRO_CONTROLS}
      durationControl={durationStatsEnabled && <DurationPanel />}
      showLocked={usePlayerState((state) => state.showLocked)}
      outputDevices={useOutputChoices(outputDeviceId)}
      outputDeviceId={outputDeviceId}
      uiScale={usePlayerState((state) => state.uiScale)}
      onOutput={ops.changeOutput}
      onOutputs={outputs.refresh}
      onUiScale={ops.setUiScale}
    />
  )
}

function DurationPanel() {
  return (
    <ShowDurationControl
      project={useDerived((derived) => derived.activeProject())}
      categoryId={usePlayerState((state) => state.activeCategoryId)}
      selectedTracks={useDerived((derived) => derived.readSelection()).tracks}
    />
  )
}
