import { lazy } from 'react'
import type { Feature } from '../features'
import { t } from '../text/i18n'
import { isLed, isPaused, useProSync } from './use-sync'

function FollowState() {
  const sync = useProSync()
  return t(isLed(sync) ? (isPaused(sync) ? '跟随已暂停' : '多机跟随中') : '多机同步')
}

export const syncFeature: Feature = {
  id: 'sync',
  label: '多机同步',
  title: '多机同步',
  detail: '局域网主备 · 操作跟随',
  useOn: () => useProSync().status.role !== 'off',
  state: FollowState,
  panel: lazy(async () => ({ default: (await import('./panel/sync-settings')).ProSyncSettings })),
}
