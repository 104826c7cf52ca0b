import { type ComponentType, lazy, Suspense } from 'react'
import { PanelErrorBoundary } from './controls/failures/panel-error-boundary'
import { EditDialog } from './editing/dialogs/edit-dialog'
import { PlayKeyDialog } from './editing/dialogs/play-key-dialog'
import { StandbyDestinationDialog } from './editing/dialogs/standby-dialog'
import { ProFxWindows } from './effects/rack/windows/fx-windows'
import { PackageWindow } from './packages/package-window'
import { ResumeButton } from './packages/resume-button'
import { TransferProgress } from './packages/transfer-progress'
import { usePlayer } from './player/use-player'
import type { Program } from './program'
import { FunctionMenu } from './shell/function-menu'
import { StageAssistantFeedback } from './stage/assistant/feedback'
import { StageWindows } from './stage/boards/boards'
import { ProgramSheet } from './stage/programme/program-sheet'
import { ProSyncFollowBanner } from './sync/follow-banner'
import { ProTimecodePanel } from './timecode/panel/panel'

const RecordingStudio = lazy(async () => ({
  default: (await import('./recording/panel/studio-panel')).RecordingStudio,
}))
const SongTransferPanel = lazy(async () => ({
  default: (await import('./songs/panel/song-panel')).SongTransferPanel,
}))

/** Something of a subject that shows itself in the main window, and draws nothing while it has nothing to show. */
export interface WindowPart {
  /** What is missing when it can't be drawn; a source text. */
  readonly name: string
  readonly part: ComponentType
  /** For what lies open until it is closed: the way out when it can't be drawn. */
  readonly close?: (program: Program) => void
}

/** What has a row of its own above the cards for as long as it counts: they must not move under a hand. */
export const ROWS: readonly WindowPart[] = [{ name: '多机同步', part: ProSyncFollowBanner }]

/** What appears by itself at the cards. */
export const BARS: readonly WindowPart[] = [
  { name: '台助反馈', part: StageAssistantFeedback },
  { name: '演出包进度', part: ResumeButton },
]

/** Inside the shell: out of use while news lies over the window. A dialog is drawn as the shell's direct child. */
export const DIALOGS: readonly WindowPart[] = [
  { name: '设置', part: FunctionMenu, close: ({ ops }) => ops.closeSupport() },
  { name: '编辑对话框', part: EditDialog, close: ({ ops }) => ops.closeDialog() },
  { name: '选择候场分类', part: StandbyDestinationDialog, close: ({ editing }) => editing.standby.set(null) },
  { name: '播放按键', part: PlayKeyDialog, close: ({ editing }) => editing.playKeyCard.set(null) },
  { name: '演出包进度', part: TransferProgress, close: ({ packages }) => packages.setHidden(true) },
  { name: '节目单', part: ProgramSheet, close: ({ editing }) => editing.programme.set(null) },
  { name: '演出包', part: PackageWindow, close: ({ packages }) => packages.closePackageDialog() },
]

/** Over the window, and what is drawn into further ones. */
export const TOOLS: readonly WindowPart[] = [
  { name: '多端看板', part: StageWindows },
  { name: '输出效果器', part: ProFxWindows },
  { name: '时间码状态', part: ProTimecodePanel },
  { name: '录音卡', part: RecordingStudio, close: ({ recording }) => recording.close() },
  { name: '现场传歌', part: SongTransferPanel, close: ({ songs }) => songs.closePanel() },
]

/** Draws a list of them. One that fails leaves a card in its place, and the show goes on beside it. */
export function WindowParts({ parts }: { parts: readonly WindowPart[] }) {
  const program = usePlayer()
  return parts.map(({ name, part: Part, close }) => (
    <PanelErrorBoundary
      key={name}
      name={name}
      className="over-window"
      {...(close && { onDismiss: () => close(program) })}
    >
      <Suspense>
        <Part />
      </Suspense>
    </PanelErrorBoundary>
  ))
}
