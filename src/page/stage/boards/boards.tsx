import { useMemo, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { usePlayer } from '../../player/use-player'
import { PanelErrorBoundary } from '../../shell/panel-error-boundary'
import { useObservable } from '../../use-observable'
import type { ProWindowView } from '../../windows/pro-window'
import { MonitorView } from './monitor-view'
import { boardOutline } from './wave'

/** Draws every open board into its window. One that fails says so there, and the others go on. */
export function ProMonitors() {
  const views = useObservable(usePlayer().stage.boards.list)
  return views.length > 0 && <OpenMonitors views={views} />
}

function OpenMonitors({ views }: { views: readonly ProWindowView[] }) {
  const { store, stage } = usePlayer()
  const snapshot = useSyncExternalStore(store.subscribe, stage.snapshot)
  const path = useMemo(() => boardOutline(snapshot.track), [snapshot.track])
  return views.map((view, at) =>
    createPortal(
      <PanelErrorBoundary name="多端看板">
        <MonitorView {...{ view, snapshot, path }} monitorNumber={at + 1} />
      </PanelErrorBoundary>,
      view.root,
      view.id,
    ),
  )
}
