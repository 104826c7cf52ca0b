import './follow-banner.css'
import { Button } from '../controls/button'
import { MARK, marked } from '../marks'
import { useDerived, usePlayer } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { defaultName, t } from '../text/i18n'
import { describeFollowing, FOLLOW_TITLES, type FollowState, HANDS } from './follow-state'
import { useProSync } from './use-sync'

/**
 * Says how this computer stands to the one that leads it, and why it has none any more. Its row stays until the operator
 * ends the session: cards must not move under his hand.
 */
export function ProSyncFollowBanner() {
  useUiPreferences()
  const { follow, status } = useProSync()
  const own = useDerived((derived) => derived.activeProject()?.name)
  if (status.role !== 'follower') return null
  const name = defaultName(status.projectBinding?.projectName || own || '')
  return (
    <div className="follow-row" {...marked(MARK.keyExempt)}>
      <Banner state={follow} description={describeFollowing(follow, name, status.error)} />
    </div>
  )
}

function Banner({ state, description }: { state: FollowState; description: string }) {
  const { sync } = usePlayer()
  return (
    <div className={`follow-banner ${state}`}>
      <strong role="status">
        <i className="dot" aria-hidden="true" />
        {t(FOLLOW_TITLES[state])}
      </strong>
      <span className="cut" title={description}>
        {description}
      </span>
      {HANDS[state].commands === 'refused' && <span className="soft cut">{t('按停止键也会退出')}</span>}
      <Button dense onClick={() => void sync.stop()}>
        {t('退出跟随')}
      </Button>
    </div>
  )
}
