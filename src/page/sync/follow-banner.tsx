import './follow-banner.css'
import { Icon } from '../controls/icon'
import { MARK, marked } from '../marks'
import { useDerived, usePlayer } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { defaultName, t } from '../text/i18n'
import { isLed, isPaused, useProSync } from './use-sync'

/**
 * Says that another computer leads this one; pressed, it leaves. Its row stays when the host is lost, until the operator
 * ends the session: cards must not move under his hand.
 */
export function ProSyncFollowBanner() {
  useUiPreferences()
  const sync = useProSync()
  if (sync.status.role !== 'follower') return null
  return (
    <div className="follow-row" {...marked(MARK.keyExempt)}>
      {isLed(sync) && <Banner />}
    </div>
  )
}

function Banner() {
  const player = usePlayer()
  const sync = useProSync()
  const paused = isPaused(sync)
  const { connected, projectBinding } = sync.status
  const own = useDerived((derived) => derived.activeProject()?.name)
  const name = defaultName(projectBinding?.projectName || own || '')
  const title = paused ? '跟随已暂停' : connected ? '多机跟随中' : '正在准备跟随'
  const resumes = name ? t('主机切回「{0}」后自动恢复跟随。', [name]) : t('主机切回原演出后自动恢复跟随。')
  const described = paused
    ? `${t('主机已切换演出，本机当前音乐继续播放。')}${resumes}`
    : name
      ? t('跟随演出：{0}', [name])
      : t('由同步主机控制播放')
  return (
    <button
      type="button"
      className={paused ? 'follow-banner paused' : 'follow-banner'}
      onClick={() => void player.sync.stop()}
    >
      <strong role="status">
        <i className="dot" aria-hidden="true" />
        {t(title)}
      </strong>
      <span className="cut">{described}</span>
      <span className="soft cut">{t('点击退出跟随 · 按停止键也会退出')}</span>
      <Icon name="close" />
    </button>
  )
}
