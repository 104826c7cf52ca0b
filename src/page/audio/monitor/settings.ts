import { type MonitorSettings, normalizeMonitorSettings } from '#shared/audio/monitor-settings'
import type { PlayerHost } from '../../player/player'
import { createSettings, type Settings } from '../../settings/stored-settings'

/** The operator's choice of the monitor output. */
export type MonitorSettingsService = Settings<MonitorSettings>

export const createMonitorSettings = (host: PlayerHost): MonitorSettingsService =>
  createSettings(host, {
    key: 'monitor',
    normalise: normalizeMonitorSettings,
    texts: {
      notRead: '监听设置读取失败，请重新选择监听设备',
      notSaved: '监听设置保存失败，请重新设置',
    },
    replacesUnread: true,
    browser: { refusal: '请在专业版桌面客户端设置监听输出' },
  })
