import type { SyncStatus } from '#shared/sync/records'
import { t } from '../text/i18n'

/**
 * How this computer stands to its host. "offered" and "failed" wait for the operator; "paused": the host has another
 * show open; "silent": it says nothing, and the operator's own commands act.
 */
export type FollowState = 'alone' | 'offered' | 'failed' | 'preparing' | 'paused' | 'silent' | 'led'

/** `isLed`: it follows, or has until the host fell silent. */
export function followState(status: SyncStatus, isLed: boolean): FollowState {
  const { role, connected, authenticated, hostSilent, projectBinding, content } = status
  if (role !== 'follower' || !(connected || authenticated)) return 'alone'
  if (isLed && hostSilent) return 'silent'
  if (projectBinding?.state === 'suspended') return isLed ? 'paused' : 'offered'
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

/** What that means for the operator. `name` is that of the followed show, as he reads it. */
export function describeFollowing(state: FollowState, name: string): string {
  switch (state) {
    case 'alone':
      return t('各机独立输出')
    case 'offered':
    case 'failed':
      return t('本机不受主机控制，但不能编辑；打开“多机同步”接收后开始跟随。')
    case 'silent':
      return t('本机可以操作，首次操作即退出跟随；主机恢复后继续跟随。')
    case 'paused': {
      const resumes = name
        ? t('主机切回「{0}」后自动恢复跟随。', [name])
        : t('主机切回原演出后自动恢复跟随。')
      return `${t('主机已切换演出，本机当前音乐继续播放。')}${resumes}`
    }
    default:
      return name ? t('跟随演出：{0}', [name]) : t('由同步主机控制播放')
  }
}
