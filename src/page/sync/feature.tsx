import { lazy } from 'react'
import type { Feature } from '../features'
import { t } from '../text/i18n'
import { canBegin, FOLLOW_TITLES } from './follow-state'
import { useProSync } from './use-sync'

export const syncFeature: Feature = {
  id: 'sync',
  label: '多机同步',
  title: '多机同步',
  detail: '局域网主备 · 操作跟随',
  useOn() {
    const { status, follow } = useProSync()
    return !canBegin(status.role, follow)
  },
  state: () => t(FOLLOW_TITLES[useProSync().follow]),
  panel: lazy(async () => ({ default: (await import('./panel/sync-settings')).ProSyncSettings })),
}
