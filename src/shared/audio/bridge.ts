import { stored } from '#shared/settings/bridge'
import type { MonitorSettings } from './monitor-settings'

export const audioBridge = { settings: { monitor: stored<MonitorSettings>() } }
