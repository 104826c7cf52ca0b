import './follow-banner.css'
import { Button } from '../controls/button'
import { MARK, marked } from '../marks'
import { useDerived, usePlayer } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { defaultName, t } from '../text/i18n'
import { FOLLOW_TITLES, type FollowState, followState, useProSync } from './use-sync'

/**
 * Says how this computer stands to the one that leads it. Its row stays when the host is lost, until the operator ends the
 * session: cards must not move under his hand.
 */
export function ProSyncFollowBanner() {
  useUiPreferences()
  const sync = useProSync()
  if (sync.status.role !== 'follower') return null
  const state = followState(sync)
  return (
    <div className="follow-row" {...marked(MARK.keyExempt)}>
      {state !== 'alone' && <Banner state={state} />}
    </div>
  )
}

const WHILE_OFFERED = '本机不受主机控制；打开“多机同步”接收后开始跟随。'

function describe(state: FollowState, name: string): string {
  switch (state) {
    case 'offered':
    case 'failed':
      return t(WHILE_OFFERED)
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

function Banner({ state }: { state: FollowState }) {
  const { sync } = usePlayer()
  const { projectBinding } = useProSync().status
  const own = useDerived((derived) => derived.activeProject()?.name)
  const description = describe(state, defaultName(projectBinding?.projectName || own || ''))
  return (
    <div className={`follow-banner ${state}`}>
      <strong role="status">
        <i className="dot" aria-hidden="true" />
        {t(FOLLOW_TITLES[state])}
      </strong>
      <span className="cut" title={description}>
        {description}
      </span>
      {(state === 'led' || state === 'paused') && <span className="soft cut">{t('按停止键也会退出')}</span>}
      <Button dense onClick={() => void sync.stop()}>
        {t('退出跟随')}
      </Button>
    </div>
  )
}
