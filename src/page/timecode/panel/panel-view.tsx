import { type ComponentProps, memo, type RefObject } from 'react'
import type { Observable } from '#shared/observable'
import { StatusDot } from '../../controls/badge'
import { Button } from '../../controls/button'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { TimecodeReadout } from '../readout'
import type { TimecodePanelSnapshot } from './snapshot'

const SHORT = { warning: '请检查信号', running: '运行中', waiting: '等待信号' } as const
const DOCK = '收回主界面，时间码继续运行'

interface PanelViewProps {
  snapshot: TimecodePanelSnapshot
  timecode: Observable<string>
  collapsed: boolean
  detached: boolean
  onCollapse: () => void
  onDetach: () => void
  onDock: () => void
  onOpenSettings: () => void
  panel?: RefObject<HTMLElement | null>
  /** Moves the panel by its header. */
  handle?: ComponentProps<'header'>
}

/** The state of timecode at a glance, in the main window or in one of its own. */
export const ProTimecodePanelView = memo(function ProTimecodePanelView(props: PanelViewProps) {
  useUiPreferences()
  const { snapshot, timecode, collapsed, detached, panel, handle } = props
  const { format, sending, tone, status, rate, device, deviceFallback, deviceChannel } = snapshot
  const fold = collapsed
    ? { label: t('展开时间码状态'), title: t('展开时间码状态') }
    : { label: t('收起时间码状态'), title: t('仅收起显示，时间码继续运行') }
  return (
    <section
      ref={panel}
      className={detached ? 'timecode-panel' : 'timecode-panel docked'}
      data-tone={tone}
      aria-label={t('时间码状态')}
    >
      <header {...handle}>
        <StatusDot on={tone !== 'waiting'} />
        <strong>
          {format} {t(sending ? '输出' : '接收')}
        </strong>
        <Button look="quiet" dense icon="settings" label={t('时间码设置')} onClick={props.onOpenSettings} />
        {detached ? (
          <Button
            look="quiet"
            dense
            icon="parent"
            label={t('收回主界面')}
            title={t(DOCK)}
            onClick={props.onDock}
          />
        ) : (
          <>
            <Button look="quiet" dense icon="open" label={t('弹出时间码状态')} onClick={props.onDetach} />
            <Button
              look="quiet"
              dense
              icon={collapsed ? 'up' : 'down'}
              {...fold}
              aria-expanded={!collapsed}
              onClick={props.onCollapse}
            />
          </>
        )}
      </header>
      {collapsed ? (
        <p className="mini">
          <TimecodeReadout source={timecode} />
          <span className="cut" title={t(status)}>
            {t(SHORT[tone])}
          </span>
        </p>
      ) : (
        <>
          <TimecodeReadout source={timecode} />
          <p role="status">
            {t(status)} <span className="figure soft">{rate}</span>
          </p>
          <p className="cut soft" title={device ?? undefined}>
            {device ?? t(deviceFallback)}
            {deviceChannel}
          </p>
        </>
      )}
    </section>
  )
})
