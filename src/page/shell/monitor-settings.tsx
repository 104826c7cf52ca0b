import { ProMonitorOutputSettings } from '../audio/monitor/panel'
import { useFreshDevices, useOutputChoices, usePlayer, usePlayerState } from '../player/use-player'
import { useObservable } from '../use-observable'

/** The monitor's panel with what the Player knows, and may change now. */
export function MonitorSettings() {
  useFreshDevices()
  const { ops, monitorSettings, following } = usePlayer()
  const lockedByHost = useObservable(following.locked)
  const { value: settings, loaded, saving, error } = useObservable(monitorSettings.state)
  const showLocked = usePlayerState((state) => state.showLocked)
  const outputDeviceId = usePlayerState((state) => state.outputDeviceId)
  const failure = usePlayerState((state) => state.monitorOutputError)
  const reason = lockedByHost
    ? '多机跟随中，请退出跟随后设置监听'
    : showLocked
      ? '请先解除演出锁'
      : loaded
        ? undefined
        : '正在读取监听设置'
  return (
    <ProMonitorOutputSettings
      outputDevices={useOutputChoices(settings.deviceId)}
      mainOutputDeviceId={outputDeviceId}
      monitorEnabled={settings.enabled}
      monitorDeviceId={settings.deviceId}
      monitorError={failure || error}
      disabled={saving}
      disabledReason={reason}
      onMonitorEnabledChange={(enabled) => void ops.changeMonitorSettings({ ...settings, enabled })}
      onMonitorDeviceChange={(deviceId) => void ops.changeMonitorSettings({ ...settings, deviceId })}
    />
  )
}
