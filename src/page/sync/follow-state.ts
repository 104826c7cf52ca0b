import type { SyncRole, SyncStatus } from '#shared/sync/records'
import { type Hand, OWN_HAND } from '../player/following/state'
import { t } from '../text/i18n'

/** How this computer stands to its host. */
export type FollowState =
  | 'alone'
  /** Any start of a session, also as a host. */
  | 'beginning'
  /** Looks for the host, and pairs with it. */
  | 'joining'
  /** Nothing came of that. */
  | 'refused'
  /** The host has taken this computer, and doesn't lead it yet: so far has its show come here. */
  | 'offered'
  | 'receiving'
  | 'failed'
  | 'led'
  /** Led with what is here: a change of the show is on its way. */
  | 'renewed'
  /** Led with what is here: a change of the show could not be received. */
  | 'partial'
  /** Older hosts don't lead meanwhile: the change is on its way, takes too long, or could not be received. */
  | 'preparing'
  | 'missing'
  | 'incomplete'
  /** The host has another show open. */
  | 'paused'
  /** The host says nothing. */
  | 'silent'
  | 'lost'
  /** The host has ended the session itself. */
  | 'ended'

/** Nobody changes a show with which this computer is about to follow. */
const GETS_READY: Hand = { ...OWN_HAND, hostShows: true }
const LED: Hand = { commands: 'refused', ownPlans: false, hostStops: true, hostShows: true }
/** It may stay so for hours, in a hall where nobody is. */
const WITHOUT_MUSIC: Hand = { ...LED, commands: 'end', ownPlans: true }

/** Who has this computer in hand then. Whatever depends on that asks a column. */
export const HANDS: Readonly<Record<FollowState, Hand>> = {
  alone: OWN_HAND,
  beginning: GETS_READY,
  joining: GETS_READY,
  refused: OWN_HAND,
  offered: GETS_READY,
  receiving: GETS_READY,
  failed: GETS_READY,
  led: LED,
  renewed: LED,
  partial: LED,
  preparing: LED,
  paused: LED,
  missing: WITHOUT_MUSIC,
  incomplete: WITHOUT_MUSIC,
  silent: { ...LED, commands: 'end' },
  lost: OWN_HAND,
  ended: OWN_HAND,
}

const WITHOUT_HOST: ReadonlySet<FollowState> = new Set([
  'alone',
  'beginning',
  'joining',
  'refused',
  'lost',
  'ended',
])

/** A host has taken this computer, and is still there. */
export const hasHost = (state: FollowState): boolean => !WITHOUT_HOST.has(state)

/** The host's show is open here, and sounds as it does there. */
export const playsAlong = (state: FollowState): boolean =>
  state === 'led' || state === 'renewed' || state === 'partial'

/** The operator may begin a session: none runs, or its host is not there. */
export const canBegin = (role: SyncRole, state: FollowState): boolean =>
  role === 'off' || (role === 'follower' && !hasHost(state) && state !== 'joining')

/** What a status means, after what the one before it has meant. */
export function followState(status: SyncStatus, before: FollowState): FollowState {
  const { role, connected, authenticated, hostSilent, hostEnded, projectBinding, content, error } = status
  if (role !== 'follower') return 'alone'
  if (!authenticated) {
    if (hostEnded) return 'ended'
    if (hasHost(before) || before === 'lost') return 'lost'
    return error ? 'refused' : 'joining'
  }
  const isElsewhere = projectBinding?.state === 'suspended'
  if (!connected && !HANDS[before].hostStops) {
    if (isElsewhere) return 'offered'
    return content?.state === 'offered' || content?.state === 'failed' ? content.state : 'receiving'
  }
  if (hostSilent && (connected || isElsewhere)) return 'silent'
  if (isElsewhere) return 'paused'
  if (connected) {
    if (!content || content.state === 'ready') return 'led'
    return content.state === 'failed' ? 'partial' : 'renewed'
  }
  if (content?.state === 'failed') return 'incomplete'
  return hostSilent ? 'missing' : 'preparing'
}

/** Source texts. */
export const FOLLOW_TITLES: Readonly<Record<FollowState, string>> = {
  alone: '多机同步',
  beginning: '正在匹配演出…',
  joining: '正在连接主机',
  refused: '未能开始跟随',
  offered: '接收主机演出',
  receiving: '正在准备跟随',
  failed: '接收未完成',
  led: '多机跟随中',
  renewed: '多机跟随中',
  preparing: '正在准备跟随',
  paused: '跟随已暂停',
  missing: '主机新音乐未收齐',
  partial: '主机新音乐接收失败',
  incomplete: '主机新音乐接收失败',
  silent: '主机无响应',
  lost: '未连接主机',
  ended: '主机已结束同步',
}

/** What that means for the operator. `name` is that of the followed show, as he reads it, `error` why there is no host. */
export function describeFollowing(state: FollowState, name: string, error = ''): string {
  switch (state) {
    case 'alone':
    case 'beginning':
      return t('各机独立输出')
    case 'joining':
      return t('本机播放不受影响；连接期间不能修改演出。')
    case 'refused':
    case 'lost':
      return t(error)
    case 'ended':
      return t('本机当前音乐继续播放；需要跟随时请重新配对。')
    case 'offered':
    case 'receiving':
    case 'failed':
      return t('本机不受主机控制，退出同步后可编辑；接收主机演出后开始跟随。')
    case 'missing':
      return t('本机可以操作，首次操作即退出跟随；音乐收齐后继续跟随。')
    case 'renewed':
      return t('正在接收主机演出的改动，新音乐收齐后才在本机播放。')
    case 'partial':
      return t('其余音乐继续跟随；打开“多机同步”可重新接收。')
    case 'incomplete':
      return t('本机可以操作，首次操作即退出跟随；打开“多机同步”重新接收后继续跟随。')
    case 'silent':
      return t('本机可以操作，首次操作即退出跟随；主机恢复后继续跟随。')
    case 'paused': {
      const resumes = name
        ? t('主机切回「{0}」后自动恢复跟随。', [name])
        : t('主机切回原演出后自动恢复跟随。')
      return `${t('主机已切换演出，本机当前音乐继续播放。')}${resumes}`
    }
    case 'led':
    case 'preparing':
      return name ? t('跟随演出：{0}', [name]) : t('由同步主机控制播放')
  }
}
