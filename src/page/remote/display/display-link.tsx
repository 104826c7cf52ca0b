import { type RefObject, useEffect, useState } from 'react'
import { Popover } from '../../controls/surfaces/popover'
import { AddressChoice, CopyLink, type LinkChoice, LinkCode, useLinkChoice } from '../../lan/link'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import type { RemoteControl } from '../remote'
import { useRemote } from '../use-remote'
import { WayChoice } from '../way-choice'
import './display-link.css'

interface DisplayWay {
  readonly internet: boolean
  readonly setInternet: (internet: boolean) => void
  readonly choice: LinkChoice
}

/** By which way phones come to a board's display. It outlives the popover, which opens as it was left. */
export function useDisplayWay(): DisplayWay {
  const [internet, setInternet] = useState(false)
  const choice = useLinkChoice(useRemote().status.monitorLanUrls)
  return { internet, setInternet, choice }
}

function waitingFor({ status, busy }: RemoteControl, internet: boolean): string {
  if (internet && status.internetStatus === 'error') return '互联网连接不可用'
  if (busy || (internet && status.internetStatus === 'starting')) return '正在建立连接…'
  return '等待可用的网络地址'
}

interface DisplayLinkProps {
  opener: RefObject<HTMLElement | null>
  way: DisplayWay
  onClose: () => void
}

/** Brings a board to a phone. Whoever opens it wants phones to come in, so that is started by itself. */
export function DisplayLink({ opener, way, onClose }: DisplayLinkProps) {
  const { remote } = usePlayer()
  const state = useRemote()
  const { internet, setInternet, choice } = way
  const { status, error } = state
  const link = internet ? status.monitorPublicUrl : choice.link
  const problem = error || (internet && status.error)

  function open(byInternet: boolean): void {
    const { running, internetStatus } = remote.state.get().status
    const lacksInternet = byInternet && (internetStatus === 'off' || internetStatus === 'error')
    if (!running || lacksInternet) void remote.start(byInternet)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it opens
  useEffect(() => open(internet), [])

  return (
    <Popover className="display-link" title={t('手机看板连接')} place={opener} onClose={onClose}>
      <div>
        <h2>{t('把看板带到手机上')}</h2>
        <p className="note">{t('只读看板 · 声音仍从电脑输出')}</p>
      </div>
      <WayChoice
        internet={internet}
        onChoose={(next) => {
          setInternet(next)
          open(next)
        }}
      />
      <LinkCode link={link} label="扫描二维码打开手机看板" waiting={waitingFor(state, internet)} />
      {!internet && choice.links.length > 1 && <AddressChoice {...choice} />}
      <p className="note">{t('微信或浏览器扫码，可查看多端看板，也可切换台助模式接收提示卡并确认收到。')}</p>
      <CopyLink
        key={String(internet)}
        {...{ link, copy: '复制看板链接', copied: '已复制看板链接', name: '看板链接' }}
      />
      {problem && (
        <p className="failure" role="alert">
          {t(problem)}
        </p>
      )}
    </Popover>
  )
}
