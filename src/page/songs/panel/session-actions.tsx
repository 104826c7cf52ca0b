import type { SongMode } from '#shared/songs/records'
import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { lanEndpointIp } from '../../lan/endpoint-ip'
import { LanFirewallAccess } from '../../lan/firewall-access'
import { CopyLink } from '../../lan/link'
import { usePlayer } from '../../player/use-player'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { OneAction } from './use-one-action'

interface SessionActionsProps {
  mode: SongMode
  isOpen: boolean
  /** Empty while phones can't reach this computer. */
  link: string
  action: OneAction
}

/** Lets phones in, and shuts them out again. */
export function SessionActions({ mode, isOpen, link, action }: SessionActionsProps) {
  const { songs } = usePlayer()
  const { songShareMenuEnabled } = useUiPreferences()
  const opening = useObservable(songs.opening, ({ busy }) => busy)
  const receives = mode === 'receive'
  return (
    <div className="song-actions">
      {isOpen && (
        <>
          <CopyLink link={link} copy="复制地址" copied="已复制" name="传歌地址" />
          <Button icon="stop" disabled={action.busy} onClick={() => action.run(() => songs.stop(mode))}>
            {t(receives ? '停止收歌' : '结束分享')}
          </Button>
        </>
      )}
      {!isOpen && receives && (
        <Button
          look="primary"
          disabled={action.busy || opening}
          onClick={() => void songs.openSongPanel('receive')}
        >
          {t('开启收歌码')}
        </Button>
      )}
      {receives && (
        <CheckBox
          checked={songShareMenuEnabled}
          onChange={(checked) => setUiPreferences({ songShareMenuEnabled: checked })}
        >
          {t('扫码取歌')}
        </CheckBox>
      )}
      <LanFirewallAccess localAddress={lanEndpointIp(link)} />
    </div>
  )
}
