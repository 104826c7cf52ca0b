import { everyPeerSupports, type SyncCapability } from '#shared/sync/capabilities'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'
import type { SyncState } from './sync'

/** How it stands with other computers. */
export const useProSync = (): SyncState => useObservable(usePlayer().sync.state)

/**
 * How this computer stands to its host. "offered" and "failed" wait for the operator; "paused": the host has another
 * show open; "silent": it says nothing, and the operator's own commands act.
 */
export type FollowState = 'alone' | 'offered' | 'failed' | 'preparing' | 'paused' | 'silent' | 'led'

export function followState({ status, isLed }: SyncState): FollowState {
  const { role, connected, authenticated, hostSilent, projectBinding, content } = status
  if (role !== 'follower' || !(connected || authenticated)) return 'alone'
  if (isLed && hostSilent) return 'silent'
  if (projectBinding?.state === 'suspended') return 'paused'
  if (connected) return 'led'
  return content?.state === 'offered' || content?.state === 'failed' ? content.state : 'preparing'
}

/** Source texts. */
export const FOLLOW_TITLES: Readonly<Record<FollowState, string>> = {
  alone: '多机同步',
  offered: '接收主机演出',
  failed: '接收未完成',
  preparing: '正在准备跟随',
  paused: '跟随已暂停',
  silent: '主机无响应',
  led: '多机跟随中',
}

/** Some follower of this computer is too old for it. */
export const leavesOut =
  (capability: SyncCapability) =>
  ({ status }: SyncState): boolean =>
    status.role === 'host' && status.connected && !everyPeerSupports(status, capability)
