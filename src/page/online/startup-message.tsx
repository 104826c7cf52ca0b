/*
 * Renders one announcement as a dialog: text and images in the body, in published order, and links
 * as buttons in the footer. Linked images and link buttons share one opener, which hands the
 * address to the player's online part and ignores a failure. The dialog asks its parent to close
 * as soon as the player state counts as at work. It stores nothing itself: closing and snoozing
 * are callbacks, and a snooze that wasn't stored leaves the dialog open with an error line.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { Announcement, MessageBlock } from '#shared/online/records'
import { PRODUCT_NAME } from '#shared/text/product'
import { Button } from '../controls/button'
import { Dialog } from '../controls/surfaces/dialog'
import { MARK, marked } from '../marks'
import type { PlayerState } from '../player/core/state'
import { usePlayer, usePlayerState } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import './startup-message.css'

interface StartupMessageProps {
  message: Announcement
  onClose: () => void
  /** True when it was stored; the message then closes by itself. */
  onSnooze: () => Promise<boolean>
}

/** News never lies over a show. */
export const isAtWork = ({ showLocked, playingIds, importBusy }: PlayerState) =>
  showLocked || playingIds.length > 0 || importBusy

/** News from the makers, shown as published, until the operator begins. */
export function StartupMessage({ message: { title, blocks }, onClose, onSnooze }: StartupMessageProps) {
  useUiPreferences()
  const { online } = usePlayer()
  const [snoozing, setSnoozing] = useState(false)
  const [failed, setFailed] = useState(false)
  const open = (url: string) => void online.openLink(url).catch(() => {})
  const atWork = usePlayerState(isAtWork)
  // Calls the newest `onClose`, so the effect below depends on `atWork` alone and a parent that
  // passes a new function at each render doesn't set it off again.
  const giveWay = useEffectEvent(onClose)
  // Runs after the first render too, so a message mounted while the show is locked closes at once.
  useEffect(() => {
    if (atWork) giveWay()
  }, [atWork])
  const links = blocks.filter((block) => block.type === 'link')

  async function snooze(): Promise<void> {
    setFailed(false)
    setSnoozing(true)
    // `onSnooze` has to report failure as false rather than reject, because the lines after it
    // make the button usable again.
    const stored = await onSnooze()
    setSnoozing(false)
    setFailed(!stored)
  }

  return (
    <Dialog
      {...marked(MARK.playbackSettings)}
      className="startup-message"
      eyebrow={t('{0} · 软件消息', [PRODUCT_NAME])}
      title={title}
      closeLabel={t('关闭软件消息')}
      firstFocus={(box) => box}
      onClose={onClose}
    >
      <div className="dialog-body">
        {blocks.map((block, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no names, and never change
          <Block key={at} block={block} onOpen={open} />
        ))}
      </div>
      <footer>
        <div>
          {links.length > 0 && (
            <div className="row">
              {links.map(({ label, url }) => (
                <Button key={url + label} dense onClick={() => open(url)}>
                  {label} ↗
                </Button>
              ))}
            </div>
          )}
          <p className="note">{t('链接将在系统默认浏览器打开')}</p>
          {failed && (
            <p className="dialog-error" role="alert">
              {t('暂时无法保存提醒设置，请重试。')}
            </p>
          )}
        </div>
        <Button
          disabled={snoozing}
          busy={snoozing}
          title={t('本周不再显示这条通知，新通知仍会显示；下周一 00:00（北京时间）后启动软件时恢复')}
          onClick={() => void snooze()}
        >
          {t(snoozing ? '正在保存…' : '本周不再提示')}
        </Button>
        <Button look="primary" onClick={onClose}>
          {t('知道了')}
        </Button>
      </footer>
    </Dialog>
  )
}

function Block({ block, onOpen }: { block: MessageBlock; onOpen: (url: string) => void }) {
  if (block.type === 'text') return <p>{block.text}</p>
  // Links are drawn in the footer, so they take no room in the body.
  if (block.type === 'link') return null
  const { src, alt, url } = block
  // Without an address the image carries `alt` itself; with one, the button has it as its label
  // and the inner image stays mute, so it isn't announced twice.
  if (!url) return <img src={src} alt={alt} draggable={false} />
  return (
    <button type="button" aria-label={alt || t('打开图片链接')} onClick={() => onOpen(url)}>
      <img src={src} alt="" draggable={false} />
    </button>
  )
}
