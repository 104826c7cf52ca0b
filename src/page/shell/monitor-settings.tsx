import { useSyncExternalStore } from 'react'
import { ProMonitorOutputSettings } from '../audio/monitor/panel'
import type { Observable } from '../audio/observable'
import { listWithDevice } from '../audio/outputs/devices'
import { usePlayer, usePlayerState } from './use-player'

const useObservable = <T,>({ subscribe, get }: Observable<T>): T => useSyncExternalStore(subscribe, get)

/** The monitor's panel with what the Player knows, and may change now. */
export function MonitorSettings() {
  const { ops, outputs, monitorSettings } = usePlayer()
  const { settings, loaded, saving, error } = useObservable(monitorSettings.state)
  const list = useObservable(outputs.list)
  const records = useObservable(outputs.records)
  const showLocked = usePlayerState((state) => state.showLocked)
  const outputDeviceId = usePlayerState((state) => state.outputDeviceId)
  const failure = usePlayerState((state) => state.monitorOutputError)
  const reason = showLocked ? '请先解除演出锁' : loaded ? undefined : '正在读取监听设置'
  return (
    <ProMonitorOutputSettings
      outputDevices={listWithDevice(list, records, settings.deviceId)}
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
