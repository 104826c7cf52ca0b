import type { Guard, Refusal } from '../core/guards'
import type { PlayerState } from '../core/state'
import type { FollowingState } from './state'

export const FROM_HOST = '多机跟随中，请从主机操作，或先退出跟随。'

/** What a phone may do to a computer that follows another one. */
const FOR_PHONES = new Set(['stop', 'stopEsc', 'stage-assistant-ack'])

const WHILE_LOCKED: Readonly<Record<string, Refusal>> = {
  'notice-send': { message: '多机跟随准备中，请从主机发送通知或先退出跟随' },
  'notice-clear': { message: '多机跟随准备中，请从主机发送通知或先退出跟随' },
  editTextCue: { message: '跟随主机期间，请从主机编辑文字卡' },
}

/** What a computer refuses while another one leads it. */
export function followerGuard(following: FollowingState, state: () => PlayerState): Guard {
  const isLocked = () => !following.applies && following.locked.get()
  const isLed = () => !following.applies && following.led.get()
  const noPlans = { message: '多机跟随中，由主机控制播放' }
  const noTimecode = { message: '多机跟随中，请先退出跟随再使用时间码跟随。' }
  return {
    start(_track, _phase, by) {
      // Nobody follows two at once.
      if (by === 'timecode' && isLed()) return noTimecode
      if (by === 'schedule' && !following.applies && !following.hand.get().ownPlans) return noPlans
      // A deck may be opened ahead: the leading computer will start it.
      if (!following.refuses || by === 'sync' || by === undefined) return null
      return {}
    },
    loops({ id, loop }) {
      const host = following.loops.get().get(id)
      if (!host || host.own === undefined) return host?.loop
      const isChanged = host.own !== loop || state().stopAfterPlayingIds.includes(id)
      return isChanged ? undefined : host.loop
    },
    commands: () => following.refuses,
    effects: isLed,
    edits: isLocked,
    imports: () => (isLocked() ? 'following' : null),
    remote(action, from) {
      if (from === 'midi') return following.on.get() && action !== 'stop' ? { message: FROM_HOST } : null
      if (FOR_PHONES.has(action)) return null
      if (following.on.get()) return { message: FROM_HOST }
      return following.locked.get() ? (WHILE_LOCKED[action] ?? null) : null
    },
  }
}
