import { createPortal } from 'react-dom'
import { PanelErrorBoundary } from '../../controls/failures/panel-error-boundary'
import { usePlayer } from '../../player/use-player'
import { useObservable } from '../../use-observable'
import type { ProWindowView } from '../../windows/pro-window'
import { StageAssistantWindow } from '../assistant/assistant-window'
import { MonitorView } from './monitor-view'

/** Draws every window around the stage. One that fails says so there, and the others go on. */
export function StageWindows() {
  const { boards, assistantWindow } = usePlayer().stage
  const views = useObservable(boards.list)
  const assistant = useObservable(assistantWindow.view)
  return (
    <>
      {views.length > 0 && <ProMonitors views={views} />}
      {assistant &&
        createPortal(
          <PanelErrorBoundary name="台助反馈">
            <StageAssistantWindow />
          </PanelErrorBoundary>,
          assistant.root,
        )}
    </>
  )
}

function ProMonitors({ views }: { views: readonly ProWindowView[] }) {
  const snapshot = useObservable(usePlayer().stage.snapshot)
  return views.map((view, at) =>
    createPortal(
      <PanelErrorBoundary name="多端看板">
        <MonitorView {...{ view, snapshot }} monitorNumber={at + 1} />
      </PanelErrorBoundary>,
      view.root,
      view.id,
    ),
  )
}
