import { usePlayerState } from '../player/use-player'
import { SupportDialog } from '../settings/support-dialog'
import { MonitorSettings } from './monitor-settings'

/** By itself, so that opening it draws nothing else. */
export function FunctionMenu() {
  const open = usePlayerState((state) => state.settingsTab !== null)
  return open && <SupportDialog monitorSettings={<MonitorSettings />} />
}
