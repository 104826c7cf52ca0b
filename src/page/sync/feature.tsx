import { lazy } from 'react'
import type { Feature } from '../features'
import { t } from '../text/i18n'
import { canBegin, FOLLOW_TITLES } from './follow-state'
import type { SyncState } from './sync'
import { useProSync } from './use-sync'

/** What a host starts while followers wait or lack music may be heard in its own hall alone. */
function stateText({ status, follow }: SyncState): string {
  if (status.peersPaused > 0) return '跟随机已暂停'
  return status.peersWithoutMusic > 0 ? '跟随机缺少音乐' : FOLLOW_TITLES[follow]
}

export const syncFeature: Feature = {
  id: 'sync',
  label: '多机同步',
  title: '多机同步',
  detail: '局域网主备 · 操作跟随',
  useOn() {
    const { status, follow } = useProSync()
    return !canBegin(status.role, follow)
  },
  state: () => t(stateText(useProSync())),
  panel: lazy(async () => ({ default: (await import('./panel/sync-settings')).ProSyncSettings })),
}
