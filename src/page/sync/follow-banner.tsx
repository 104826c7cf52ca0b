import './follow-banner.css'
import { Button } from '../controls/button'
import { MARK, marked } from '../marks'
import { useDerived, usePlayer } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { defaultName, t } from '../text/i18n'
import { describeFollowing, FOLLOW_TITLES, type FollowState } from './follow-state'
import { useFollowState, useProSync } from './use-sync'

/**
 * Says how this computer stands to the one that leads it, and why it has none any more. Its row stays until the operator
 * ends the session: cards must not move under his hand.
 */
export function ProSyncFollowBanner() {
  useUiPreferences()
  const { role, error } = useProSync().status
  const state = useFollowState()
  if (role !== 'follower') return null
  return (
    <div className="follow-row" {...marked(MARK.keyExempt)}>
      {(state !== 'alone' || error !== '') && <Banner state={state} />}
    </div>
  )
}

function Banner({ state }: { state: FollowState }) {
  const { sync } = usePlayer()
  const { projectBinding, error } = useProSync().status
  const own = useDerived((derived) => derived.activeProject()?.name)
  const isLost = state === 'alone'
  const name = defaultName(projectBinding?.projectName || own || '')
  const description = isLost ? t(error) : describeFollowing(state, name)
  return (
    <div className={`follow-banner ${isLost ? 'silent' : state}`}>
      <strong role="status">
        <i className="dot" aria-hidden="true" />
        {t(isLost ? '未连接主机' : FOLLOW_TITLES[state])}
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
