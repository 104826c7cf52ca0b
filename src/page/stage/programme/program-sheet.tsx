import { type Dispatch, type SetStateAction, useEffect, useId, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { ProgramTrack } from '#shared/show/records'
import './program-sheet.css'
import { Button } from '../../controls/button'
import { PanelErrorBoundary } from '../../controls/failures/panel-error-boundary'
import { Icon } from '../../controls/icon'
import { keepFocusInside, useDialogFocus } from '../../controls/surfaces/dialog-focus'
import { ProgramNameField } from '../../editing/inspector/program-name-field'
import { RichCueEditor } from '../../editing/text/editor/rich-cue-editor'
import { useEscape } from '../../escape'
import { CLASS, MARK, marked } from '../../marks'
import type { TrackPatch } from '../../player/core/ops'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { useProWindow } from '../../windows/use-pro-window'
import { AT_REST, type Scrolling, ScrollingControls } from './scrolling'

const SIZE = { width: 900, height: 730 }

/** The running order that is open, over the main window or in one of its own. */
export function ProgramSheet() {
  const { library, editing } = usePlayer()
  const open = useObservable(editing.programme)
  usePlayerState((state) => state.projects)
  const card = library.track(open?.id)
  return card?.kind === 'program' && <OpenSheet card={card} />
}

function OpenSheet({ card }: { card: ProgramTrack }) {
  const { editing } = usePlayer()
  useUiPreferences()
  const { view, failed, open: openWindow, close: closeWindow } = useProWindow()
  const [scrolling, setScrolling] = useState(AT_REST)
  const close = () => editing.programme.set(null)
  const title = `${card.programName || card.title} · ${t('节目单')}`
  useEffect(() => view?.setTitle(title), [view, title])

  async function popOut(): Promise<void> {
    const opened = await openWindow('program', title, SIZE.width, SIZE.height, close)
    if (!opened) return
    opened.root.classList.add('program-aux-root')
    editing.programme.set({ id: card.id, detached: true })
  }
  function dock(): void {
    closeWindow()
    editing.programme.set({ id: card.id, detached: false })
  }

  const sheet = (
    <Sheet
      // Another card or another window: the sheet takes and gives the focus anew.
      key={`${card.id} ${view?.id}`}
      {...{ card, failed, scrolling }}
      onScrolling={setScrolling}
      detached={view !== null}
      onMove={view ? dock : () => void popOut()}
    />
  )
  // In the window where it stands: a sheet that fails there costs the main window nothing, not even Escape.
  const failure = { name: '节目单', resetKey: card.id, onDismiss: close }
  if (view) return createPortal(<PanelErrorBoundary {...failure}>{sheet}</PanelErrorBoundary>, view.root)
  return (
    <PanelErrorBoundary {...failure} className="over-window">
      <div
        className={`backdrop ${CLASS.programBackdrop}`}
        onPointerDown={(event) => event.target === event.currentTarget && close()}
      >
        {sheet}
      </div>
    </PanelErrorBoundary>
  )
}

interface SheetProps {
  card: ProgramTrack
  detached: boolean
  /** No window of its own could be opened. */
  failed: boolean
  scrolling: Scrolling
  onScrolling: Dispatch<SetStateAction<Scrolling>>
  onMove: () => void
}

function Sheet({ card, detached, failed, scrolling, onScrolling, onMove }: SheetProps) {
  const { ops, editing, following } = usePlayer()
  const isLed = useObservable(following.on)
  const { programToolsCollapsed: collapsed } = useUiPreferences()
  const locked = useGuards((guards) => guards.edits())
  const sheet = useRef<HTMLElement>(null)
  const heading = useId()
  const close = () => editing.programme.set(null)
  useDialogFocus(sheet, () => sheet.current)
  useEscape(close, { surface: sheet })
  const update = (patch: TrackPatch) => ops.updateTracksById([card.id], { ...patch, noteContentVersion: 1 })

  return (
    <section
      ref={sheet}
      className="program-sheet"
      role="dialog"
      aria-modal={!detached}
      aria-labelledby={heading}
      tabIndex={-1}
      onKeyDown={(event) => {
        if (!detached && !event.defaultPrevented) keepFocusInside(event, event.currentTarget)
      }}
    >
      <header {...marked(MARK.keyExempt)}>
        <h1 id={heading} className="title">
          <Icon name="text-file" />
          {t('节目单')}
        </h1>
        <ProgramNameField card={card} disabled={locked} onChange={(programName) => update({ programName })} />
        <span className="soft">{t(isLed ? '跟随主机 · 只读' : locked ? '只读查看' : '自动保存')}</span>
        <Button
          pressed={!collapsed}
          title={t(collapsed ? '展开编辑栏' : '收起编辑栏')}
          aria-controls="program-sheet-format-tools"
          onClick={() => setUiPreferences({ programToolsCollapsed: !collapsed })}
        >
          {t('编辑栏')}
        </Button>
        {(detached || !isLed) && <Button onClick={onMove}>{t(detached ? '收回主窗口' : '弹出窗口')}</Button>}
        <Button look="quiet" icon="close" label={t('关闭节目单')} onClick={close} />
      </header>
      <RichCueEditor
        track={card}
        expanded
        disabled={locked}
        hideFormatting={collapsed}
        toolbarId="program-sheet-format-tools"
        onUpdate={update}
        onBackground={(programBackground) => update({ programBackground })}
      />
      {failed && (
        <p className="failure-note" role="alert">
          {t('无法打开节目单窗口，请重试')}
        </p>
      )}
      <ScrollingControls sheet={sheet} {...scrolling} onChange={onScrolling} />
    </section>
  )
}
