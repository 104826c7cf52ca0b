import { useRef, useState } from 'react'
import { DAMAGED_LINKS } from '#shared/remote/bridge'
import type { RemoteStatus } from '#shared/remote/records'
import { StatusDot } from '../../controls/badge'
import { Button } from '../../controls/button'
import { lanEndpointIp } from '../../lan/endpoint-ip'
import { LanFirewallAccess } from '../../lan/firewall-access'
import { AddressChoice, CopyLink, LinkCode, useLinkChoice } from '../../lan/link'
import { MARK, marked } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useRemote } from '../use-remote'
import { WayChoice } from '../way-choice'
import './remote-settings.css'

const GUIDES = {
  lan: {
    title: '网线 / Wi-Fi / 手机热点',
    text: '手机与电脑连接同一路由器（电脑可插网线），或电脑连接手机热点。切换网络后会自动更新二维码；地址改变后请重新扫码。若网络隔离了设备，请改用可互通的网络。',
  },
  internet: {
    title: '跨网络连接',
    text: '手机与电脑均需联网，通过 Ombrixlive 服务器连接。重新开启沿用固定入口；电脑离线时暂停访问，重新连接后恢复，不补发断线期间的指令。',
  },
}

const HINTS = [
  '微信内可从手机页复制完整链接，或在右上角菜单选择“在浏览器打开”。分享预览已提供品牌图标与 PRO 标识，微信是否显示卡片由其入口与平台规则决定。',
  '遥控只传输控制指令和曲目信息，声音仍由电脑所选音频设备输出。',
]

/** Says why there is no code. */
function waitingFor({ running, internetStatus }: RemoteStatus, internet: boolean): string {
  if (internet && internetStatus === 'error') return '互联网连接不可用'
  if (internet && internetStatus === 'starting') return '正在建立互联网连接…'
  if (!internet && running) return '等待 Wi-Fi 或手机热点连接'
  return '开启后生成二维码'
}

/** Where the operator lets phones in, and hands them the link. */
export function ProRemoteSettings() {
  useUiPreferences()
  const { status, error } = useRemote()
  const [internet, setInternet] = useState(false)
  const choice = useLinkChoice(status.lanUrls)
  const entry = useRef<HTMLDivElement>(null)
  const link = internet ? status.publicUrl : choice.link
  const guide = GUIDES[internet ? 'internet' : 'lan']
  const problem = error || (internet && status.error)
  return (
    <div className="remote-settings" {...marked(MARK.keyExempt)}>
      <header>
        <div>
          <p className="eyebrow">REMOTE CONTROL</p>
          <h2>{t('手机遥控台')}</h2>
          <p className="note">{t('用微信扫一扫，查看曲目与播放状态，远程控制现场播放。')}</p>
        </div>
        <p className="row">
          <StatusDot on={status.running} />
          {t(status.running ? '遥控已开启' : '遥控已关闭')}
        </p>
      </header>
      <WayChoice label="远程连接方式" internet={internet} onChoose={setInternet} />
      <div ref={entry} className="remote-entry">
        <LinkCode link={link} label="微信扫码连接播放器" waiting={waitingFor(status, internet)} />
        <div>
          <h3>{t(guide.title)}</h3>
          <p className="note">{t(guide.text)}</p>
          {!internet && status.running && <AddressChoice {...choice} />}
          <Switches
            internet={internet}
            onOpened={() => entry.current?.firstElementChild?.scrollIntoView({ block: 'nearest' })}
          />
        </div>
      </div>
      {link && (
        <CopyLink
          key={String(internet)}
          {...{ link, copy: '复制遥控链接', copied: '已复制连接', name: '完整遥控链接' }}
        />
      )}
      {problem && (
        <p className="failure" role="alert">
          {t(problem)}
        </p>
      )}
      <p className="note">
        {t(
          '完整链接包含遥控钥匙，可复制或转发给演出人员。关闭遥控仅暂停访问，重新开启沿用凭据；只有“新建链接”会废除旧凭据。局域网分享仍需网络互通。',
        )}
      </p>
      {!internet && (
        <div className="row">
          <LanFirewallAccess localAddress={lanEndpointIp(link)} />
          {status.running && (
            <p className="row">
              <StatusDot on={status.lanClientConnected} />
              {t(status.lanClientConnected ? '遥控端已连接' : '等待遥控端连接')}
            </p>
          )}
        </div>
      )}
      {!internet && (
        <p className="note">
          {t('场馆 Wi-Fi 对来宾开放时，同一网络中的人可能截获遥控链接，请改用来宾无法加入的网络。')}
        </p>
      )}
      {HINTS.map((text) => (
        <p key={text} className="note">
          {t(text)}
        </p>
      ))}
    </div>
  )
}

interface SwitchesProps {
  internet: boolean
  /** There is a code to scan, and in a small window it may be out of sight. */
  onOpened: () => void
}

function Switches({ internet, onOpened }: SwitchesProps) {
  const { remote } = usePlayer()
  const { status, busy, error } = useRemote()
  const { running, publicUrl } = status
  const isOpen = running && (!internet || publicUrl !== '')
  const start = isOpen ? '使用现有连接' : running ? '开启互联网通道' : '开启遥控'
  async function open(renew?: boolean): Promise<void> {
    await remote.start(internet, renew)
    if (!remote.state.get().error) onOpened()
  }
  // Links that can't be read any more are replaced, since nothing else lets phones in again.
  const isDamaged = error === DAMAGED_LINKS
  return (
    <div className="row">
      <Button
        look={isDamaged || isOpen ? 'plain' : 'primary'}
        busy={busy}
        disabled={busy}
        onClick={() => void open()}
      >
        {t(busy ? '连接中…' : start)}
      </Button>
      {(running || isDamaged) && (
        <Button look={isDamaged ? 'primary' : 'plain'} disabled={busy} onClick={() => void open(true)}>
          {t('新建链接（旧链接失效）')}
        </Button>
      )}
      {running && (
        <Button disabled={busy} onClick={() => void remote.stop()}>
          {t('关闭遥控')}
        </Button>
      )}
    </div>
  )
}
