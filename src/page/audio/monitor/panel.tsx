/*
 * Renders the monitor's switch, its device list and the messages below them. It keeps no state of
 * its own: everything shown comes from the props, and the operator's choices go out through the
 * two callbacks. The device list is first reduced to what can be chosen; from that follow the
 * problem with the current choice, which controls are blocked and which hint appears.
 */
import { useId } from 'react'
import './panel.css'
import { Select } from '../../controls/field'
import { SwitchRow } from '../../controls/switch'
import { MARK, marked } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { OutputDeviceOption } from '../outputs/devices'

interface MonitorOutputPanelProps {
  /** With the monitor's own device in it, for as long as that is connected. */
  outputDevices: readonly OutputDeviceOption[]
  mainOutputDeviceId: string
  monitorEnabled: boolean
  /**
   * Empty when none has been chosen yet.
   */
  monitorDeviceId: string
  /** What went wrong last, in Chinese; translated here. */
  monitorError: string
  disabled?: boolean
  /**
   * Locks both controls by its mere presence, without the flag above, and goes before any other
   * hint.
   */
  disabledReason?: string | undefined
  onMonitorEnabledChange(enabled: boolean): void
  onMonitorDeviceChange(deviceId: string): void
}

/** Each device that can be chosen, once. */
function choices(devices: readonly OutputDeviceOption[]): OutputDeviceOption[] {
  const byId = new Map<string, OutputDeviceOption>()
  for (const device of devices) {
    // The first entry with an id wins and keeps its place; one without an id is dropped, since the
    // empty value stands for no choice in the list.
    if (device.deviceId && !byId.has(device.deviceId)) byId.set(device.deviceId, device)
  }
  return [...byId.values()]
}

/**
 * The order decides the message: with a device chosen and no outputs left, the operator reads that
 * the chosen device is gone, not that none was found. Nothing is returned only for a chosen device
 * that is present.
 */
function selectionProblem(devices: readonly OutputDeviceOption[], deviceId: string): string | undefined {
  if (deviceId && !devices.some((device) => device.deviceId === deviceId)) {
    return '已选监听设备不可用，请重新连接或选择其他设备。'
  }
  if (devices.length === 0) return '未找到可用的输出设备，请连接耳机或声卡。'
  return deviceId ? undefined : '请先选择监听输出设备。'
}

/** Where the operator switches the monitor output on and picks its device. */
export function ProMonitorOutputSettings(props: MonitorOutputPanelProps) {
  const { mainOutputDeviceId, monitorEnabled, monitorDeviceId, monitorError, disabledReason } = props
  useUiPreferences()
  const hintId = useId()
  const devices = choices(props.outputDevices)
  // Keeps the operator from switching on, but not from switching off: a monitor whose device was
  // unplugged can still be stopped.
  const problem = selectionProblem(devices, monitorDeviceId)
  const locked = props.disabled === true || disabledReason !== undefined
  // A problem with the choice doesn't block the list, because picking another device is the way
  // out of it.
  const listBlocked = locked || devices.length === 0
  // Such a device gets an entry of its own that can't be picked, so the select still has an option
  // for its current value.
  const missing = monitorDeviceId !== '' && !devices.some((device) => device.deviceId === monitorDeviceId)
  const hint = disabledReason ?? problem

  return (
    <section className="monitor-output" {...marked(MARK.keyExempt, MARK.monitorOutputControls)}>
      <h2>{t('监听通道')}</h2>
      <SwitchRow
        title={t('开启监听通道')}
        hint={t(
          '开启后，可右键音乐卡片指定监听通道，音乐仅发送到所选设备。关闭会停止正在监听的音乐并清除全部监听标记；后续播放恢复主输出。',
        )}
        on={monitorEnabled}
        disabled={locked || (!monitorEnabled && problem !== undefined)}
        onChange={props.onMonitorEnabledChange}
      />
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the Select */}
      <label className="monitor-device">
        <span>{t('监听输出设备')}</span>
        <Select
          value={monitorDeviceId}
          disabled={listBlocked}
          aria-describedby={hintId}
          onChange={(event) => {
            const chosen = event.target.value
            // Passes on only ids that are offered, so neither the empty entry nor the one for a
            // missing device can reach the callback.
            if (!listBlocked && devices.some((device) => device.deviceId === chosen)) {
              props.onMonitorDeviceChange(chosen)
            }
          }}
        >
          <option value="" disabled>
            {t('未选择监听输出')}
          </option>
          {missing && (
            <option value={monitorDeviceId} disabled>
              {t('已选监听设备不可用')}
            </option>
          )}
          {devices.map(({ deviceId, label }) => (
            <option key={deviceId} value={deviceId}>
              {t(label)}
              {deviceId === mainOutputDeviceId && ` ${t('（当前主输出）')}`}
            </option>
          ))}
        </Select>
      </label>
      {hint ? (
        <p id={hintId} className="warning" role="status">
          {t(hint)}
        </p>
      ) : (
        <p id={hintId} className="note">
          {t('全部可用输出均可选择；与主输出相同时，两路声音会从同一设备播放。')}
        </p>
      )}
      {monitorError && (
        <p className="failure" role="alert">
          {t(monitorError)}
        </p>
      )}
      <p className="note">{t('正在播放的音乐改派通道后，下次播放生效。')}</p>
    </section>
  )
}
