import { PanelErrorBoundary } from '../controls/failures/panel-error-boundary'
import { Notice } from '../controls/surfaces/notice'
import { DropOverlay } from '../media/import/drop-overlay'
import { LibraryActivity } from '../media/import/library-activity'
import { isAtWork, StartupMessage } from '../online/startup-message'
import { useStartupMessage } from '../online/use-startup-message'
import { DIALOGS, TOOLS, WindowParts } from '../parts'
import type { PlayerState } from '../player/core/state'
import { LIBRARY_UNREADABLE } from '../player/shows/restore'
import { NOT_SAVED } from '../player/shows/saving'
import { useDerived, usePlayer, usePlayerState } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { TransportBar } from '../transport/transport-bar'
import { useObservable } from '../use-observable'
import { AppShell } from './app-shell'
import { Header } from './header'
import { LibraryPanel } from './library-panel'
import { FooterPanel, InspectorPanel, SidebarPanel } from './side-panels'
import { StartupSplash } from './startup-splash'
import { WorkspaceLayout } from './workspace-layout'

/** The whole window, in the order in which its parts lie above each other. */
export function MainWindow() {
  useUiPreferences()
  const { store, ops, desktop, platform, recording } = usePlayer()
  const restored = usePlayerState((state) => state.restore !== 'running')
  const uiScale = usePlayerState((state) => state.uiScale)
  const showLocked = usePlayerState((state) => state.showLocked)
  const activeProjectId = usePlayerState((state) => state.activeProjectId)
  const { splash, message, ...news } = useStartupMessage(
    restored,
    () => isAtWork(store.get()) || recording.view.get() !== 'closed',
    desktop?.ombrixDesktop,
  )

  return (
    <>
      {splash && <StartupSplash />}
      {message && <StartupMessage message={message} onClose={news.dismiss} onSnooze={news.snoozeThisWeek} />}
      <AppShell
        platform={platform}
        covered={splash || message !== null}
        scale={uiScale}
        showLocked={showLocked}
      >
        <ErrorNotice />
        <DropHint />
        <PanelErrorBoundary name="顶栏">
          <WindowHeader />
        </PanelErrorBoundary>
        <PanelErrorBoundary name="播放控制" onStop={() => ops.requestStopAll()}>
          <TransportBar platform={platform} />
        </PanelErrorBoundary>
        <WorkspaceLayout
          sidebar={
            <PanelErrorBoundary name="演出与分类" resetKey={activeProjectId}>
              <SidebarPanel />
            </PanelErrorBoundary>
          }
          inspector={
            <PanelErrorBoundary name="曲目编辑" resetKey={activeProjectId}>
              <InspectorPanel />
            </PanelErrorBoundary>
          }
        >
          <PanelErrorBoundary name="音乐列表" resetKey={activeProjectId}>
            <LibraryPanel platform={platform} />
          </PanelErrorBoundary>
        </WorkspaceLayout>
        <FooterPanel />
        <WindowParts parts={DIALOGS} />
      </AppShell>
      <WindowParts parts={TOOLS} />
    </>
  )
}

const RESTORE_TEXTS = { running: '正在恢复项目', done: '演出就绪', failed: '项目数据读取失败' } as const

function statusText(state: PlayerState, errors: number, selectedReady: boolean): string {
  if (state.importBusy) return '正在导入 / 提取音频'
  if (errors > 0) return `${errors} 项素材异常`
  if (selectedReady) return 'READY'
  return RESTORE_TEXTS[state.restore]
}

function WindowHeader() {
  const { store, ops, desktop, platform, packages } = usePlayer()
  const work = useObservable(packages.state, (state) => state.work)
  const errors = useDerived((derived) => derived.errorCount())
  const status = useDerived((derived) =>
    statusText(store.get(), errors, derived.readSelection().selected?.status === 'ready'),
  )
  return (
    <Header
      showStatus={status}
      importActivity={usePlayerState((state) => state.importBusy) && IMPORT_ACTIVITY}
      warning={errors > 0}
      platform={platform}
      desktop={desktop?.ombrixDesktop}
      saveState={usePlayerState((state) => state.saveState)}
      saveFailure={usePlayerState((state) => (state.restore === 'failed' ? LIBRARY_UNREADABLE : NOT_SAVED))}
      showLocked={usePlayerState((state) => state.showLocked)}
      fullScreen={usePlayerState((state) => state.windowFullScreen)}
      packageBusy={work === 'preview' ? null : work === 'folder' ? 'export' : work}
      {...(desktop && {
        onExportShow: packages.prepareShowExport,
        onImportShow: packages.handleImportShow,
      })}
      onToggleLock={ops.toggleShowLock}
      onLocateError={ops.locateFirstError}
      onToggleFullScreen={ops.toggleFullScreen}
      onMinimizeWindow={ops.minimizeWindow}
      onToggleMaximizeWindow={ops.toggleMaximizeWindow}
      onCloseWindow={ops.closeWindow}
    />
  )
}

function ImportActivity() {
  const { store, ops } = usePlayer()
  const progress = usePlayerState((state) => state.importProgress)
  const hidden = usePlayerState((state) => state.importProgressHidden)
  return (
    progress && (
      <LibraryActivity
        progress={progress}
        hidden={hidden}
        onCancel={ops.cancelCurrentImport}
        onClose={() => store.set({ importProgressHidden: true })}
        onReopen={() => store.set({ importProgressHidden: false })}
      />
    )
  )
}

/** Always the same element: the header is drawn again when an import begins and ends, and not while it counts. */
const IMPORT_ACTIVITY = <ImportActivity />

function DropHint() {
  const dragging = usePlayerState((state) => state.isDragging)
  const importing = usePlayerState((state) => state.importBusy)
  return dragging && <DropOverlay importing={importing} />
}

function ErrorNotice() {
  const { ops } = usePlayer()
  const message = usePlayerState((state) => state.errorNotice)
  const errors = useDerived((derived) => derived.errorCount())
  if (message === null) return null
  const locate = errors > 0 ? ops.locateFirstError : undefined
  return (
    <Notice
      kind="error"
      message={message}
      onClose={() => ops.closeNotice('error')}
      {...(locate && { actionLabel: t('定位异常'), onAction: locate })}
    />
  )
}
