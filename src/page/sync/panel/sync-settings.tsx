import { useState } from 'react'
import './sync-settings.css'
import { Badge } from '../../controls/badge'
import { Icon } from '../../controls/icon'
import { MARK, marked } from '../../marks'
import { useDerived, usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import { canBegin, FOLLOW_TITLES } from '../follow-state'
import type { SyncState } from '../sync'
import { leavesOut, useProSync } from '../use-sync'
import { useSyncChoice } from './choice'
import { Network } from './network'
import { Pairing } from './pairing'
import { Running } from './running'

const PHRASES_UPGRADE = '部分接收端需升级才能同步快捷词条；音乐和提示正文正常同步。'

const GUIDANCE = [
  '同一演出可直接匹配；演出不一致时，确认接收主机镜像后再启用跟随，不覆盖本机原有演出。',
  '同步选曲、播放、暂停、停止、切歌、进度、主音量、输出效果器、闪避和节目单开关。',
  '分类、卡片内容、淡入淡出、播放范围及变速变调自动同步。变调副本在跟随机后台生成，无需重新导出或导入演出包。主机增删音乐后，镜像在后台接收并校验，准备完成前保持当前声音，不会误播未就绪的歌曲。旧版需更新后才能接收演出内容。',
  '跟随期间请从主机操作；本机停止按钮可退出跟随并紧急停止。退出或断开网络不会打断已经开始的播放，重新连接需要手动配对。',
  '音频设备、主题和监控窗口保持各机独立。使用网络往返时间补偿播放位置并校正明显偏差，不用于要求相位一致的多机音频叠加。',
]

function stateText({ follow, status: { role, connected, discovery } }: SyncState): string {
  if (role === 'follower') return FOLLOW_TITLES[follow]
  if (role === 'host') return connected ? '已连接' : '等待连接'
  return discovery.enabled ? '发现已开启' : '未开启'
}

/** Where the operator joins this computer with others: as their host, or behind one. */
export function ProSyncSettings() {
  const { locale } = useUiPreferences()
  const player = usePlayer()
  const sync = useProSync()
  const { status, follow, error, warning } = sync
  const name = useDerived((derived) => derived.activeProject()?.name)
  // Drawn again whenever the show changes.
  useDerived((derived) => derived.activeProject())
  const show = player.sync.ownShow()
  const devices = [...status.discovery.devices].sort(
    (one, other) =>
      Number(other.role === 'host') - Number(one.role === 'host') ||
      one.name.localeCompare(other.name, locale),
  )
  const choice = useSyncChoice(devices, status.role)
  const [copyFailed, setCopyFailed] = useState(false)
  const limit = leavesOut('cue-quick-phrases-v1')(sync) ? PHRASES_UPGRADE : ''
  const problems = [copyFailed ? '复制失败，请重试' : '', error || warning || limit]
  return (
    <div className="sync-settings" {...marked(MARK.keyExempt)}>
      <header>
        <div>
          <p className="eyebrow">PRO · LAN SYNC</p>
          <h2>{t('多机同步')}</h2>
        </div>
        <Badge>{t(stateText(sync))}</Badge>
      </header>
      <p className="note">
        {t('同一局域网内，一台主机控制，最多连接 8 台跟随机。各机使用自己的音频设备输出。')}
      </p>
      <p className="sync-show">
        <span className="soft">{t('当前演出')}</span>
        <strong className="cut">{name ? defaultName(name) : t('未选择演出')}</strong>
        <span className="figure">{t('{0} 首音乐', [show.tracks])}</span>
      </p>
      <div className="sync-columns">
        <div>
          {canBegin(status.role, follow) ? (
            <Pairing choice={choice} show={show} />
          ) : (
            <Running leftOut={show.leftOut} onCopyFailed={setCopyFailed} />
          )}
          {problems.filter(Boolean).map((text) => (
            <p key={text} className="told error" role="alert">
              {t(text)}
            </p>
          ))}
        </div>
        <Network choice={choice} devices={devices} onCopyFailed={setCopyFailed} />
      </div>
      <details>
        <summary>
          <span>
            {t('同步范围与使用说明')} <small className="soft">{t('演出镜像与播放参数自动跟随')}</small>
          </span>
          <Icon name="down" />
        </summary>
        {GUIDANCE.map((text) => (
          <p key={text} className="note">
            {t(text)}
          </p>
        ))}
      </details>
    </div>
  )
}
