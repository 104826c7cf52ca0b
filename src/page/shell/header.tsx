import { memo, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { EDITION, PRODUCT_NAME } from '#shared/text/product'
import './header.css'
import { Badge, StatusDot } from '../controls/badge'
import { Button } from '../controls/button'
import { Icon } from '../controls/icon'
import { CLASS } from '../marks'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { OriginalBrandMark } from './brand-mark'
import { Clock } from './clock'
import { type DragRecoveryBridge, installWindowDragRegionRecovery } from './window-drag-region'
import { installWindowModalState } from './window-modal-state'

export interface HeaderProps {
  /** A source text for `t`, or one that is filled in already. */
  showStatus: string
  /** The progress of an import, while one runs. */
  importActivity?: ReactNode
  /** Some media of the show can't be played; `onLocateError` leads to the first. */
  warning?: boolean
  platform: string
  /** Tells when the window's drag area may have gone stale. */
  desktop?: DragRecoveryBridge | undefined
  /** Absent where nothing saves yet: then there is no state to tell. */
  saveState?: 'saving' | 'saved' | 'error' | 'idle'
  /** Why nothing is saved, in a sentence. */
  saveFailure?: string
  showLocked?: boolean
  fullScreen?: boolean
  /** The show package or music folder that is being written or read. */
  packageBusy?: 'export' | 'import' | null
  // A button stands for each action that is given.
  onToggleLock?: () => void
  onToggleFullScreen?: () => void
  onMinimizeWindow?: () => void
  onToggleMaximizeWindow?: () => void
  onCloseWindow?: () => void
  onExportShow?: () => void
  onImportShow?: () => void
  onLocateError?: () => void
}

/** The bar at the top, which is also the window's caption where the system draws none. */
export const Header = memo(function Header(props: HeaderProps) {
  const {
    importActivity,
    warning = false,
    platform,
    desktop,
    saveState,
    showLocked = false,
    packageBusy = null,
  } = props
  useUiPreferences()
  const bar = useRef<HTMLElement>(null)
  const importing = Boolean(importActivity)

  useLayoutEffect(() => installWindowModalState(bar.current!), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: warning and import change what can be dragged
  useEffect(() => {
    return installWindowDragRegionRecovery(bar.current!, desktop)
  }, [desktop, platform, warning, importing])

  return (
    <header className={CLASS.header} ref={bar}>
      <div className="brand">
        <OriginalBrandMark />
        <strong>{PRODUCT_NAME}</strong>
        <Badge>{EDITION}</Badge>
        <span className="descriptor cut">{t('现场音乐播放器')}</span>
      </div>
      <span className={CLASS.dragSpace} />
      {saveState && <SaveState state={saveState} failure={props.saveFailure} />}
      <div className="header-actions">
        {props.onToggleLock && (
          <Button
            look="quiet"
            icon={showLocked ? 'lock' : 'unlock'}
            pressed={showLocked}
            title={t('演出锁')}
            onClick={props.onToggleLock}
          >
            {t('演出锁')}
          </Button>
        )}
        {platform === 'win32' && props.onToggleFullScreen && (
          <Button
            look="quiet"
            icon="full-screen"
            label={t('Windows 全屏')}
            title={t(props.fullScreen ? '退出全屏' : '全屏')}
            onClick={props.onToggleFullScreen}
          >
            {t(props.fullScreen ? '退出全屏' : '全屏')}
          </Button>
        )}
        {props.onExportShow && (
          <Button
            look="quiet"
            icon="export"
            busy={packageBusy === 'export'}
            disabled={packageBusy !== null}
            title={t('演出导出')}
            onClick={props.onExportShow}
          >
            {t(packageBusy === 'export' ? '正在导出…' : '演出导出')}
          </Button>
        )}
        {props.onImportShow && (
          <Button
            look="quiet"
            icon="import"
            busy={packageBusy === 'import'}
            disabled={packageBusy !== null || showLocked}
            title={t('演出导入')}
            onClick={props.onImportShow}
          >
            {t(packageBusy === 'import' ? '正在导入…' : '演出导入')}
          </Button>
        )}
        <ShowStatus {...props} />
        {platform === 'win32' && <WindowControls {...props} />}
      </div>
    </header>
  )
})

function SaveState({
  state,
  failure,
}: {
  state: NonNullable<HeaderProps['saveState']>
  failure?: string | undefined
}) {
  const [icon, text] =
    state === 'saving'
      ? (['waiting', '保存中'] as const)
      : state === 'error'
        ? (['failed', '保存失败'] as const)
        : (['check', '已自动保存'] as const)
  return (
    <span
      className={state === 'error' ? 'save-state failed' : `save-state ${state}`}
      title={t((state === 'error' && failure) || text)}
    >
      <Icon name={icon} />
      <span>{t(text)}</span>
    </span>
  )
}

function ShowStatus({ showStatus, importActivity, warning, platform, onLocateError }: HeaderProps) {
  if (importActivity) {
    return (
      <div className="show-status">
        <div className="import-activity">{importActivity}</div>
        <Clock showSeconds />
      </div>
    )
  }

  const status = t(showStatus)
  const content = (
    <>
      {warning ? <Icon name="failed" /> : <StatusDot />}
      <span>{status}</span>
      <Clock showSeconds />
    </>
  )
  if (platform === 'win32' && !warning) {
    return (
      // biome-ignore lint/a11y/useSemanticElements: an output element would be read out with every change
      <div className="show-status passive" role="group" aria-label={status} title={status}>
        {content}
      </div>
    )
  }
  return (
    <button
      type="button"
      className={warning ? 'show-status failed' : 'show-status'}
      aria-label={warning ? t('{0}，点击定位异常音乐', [status]) : status}
      title={status}
      disabled={!warning}
      onClick={onLocateError}
    >
      {content}
    </button>
  )
}

function WindowControls({ onMinimizeWindow, onToggleMaximizeWindow, onCloseWindow }: HeaderProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div className="window-controls" role="group" aria-label={t('窗口控制')}>
      <Button look="quiet" icon="minimise" label={t('最小化')} onClick={onMinimizeWindow} />
      <Button
        look="quiet"
        icon="maximise"
        label={t('最大化或还原')}
        title={t('最大化 / 还原')}
        onClick={onToggleMaximizeWindow}
      />
      <Button look="quiet" icon="close" label={t('关闭')} onClick={onCloseWindow} />
    </div>
  )
}
