import { useState } from 'react'
import { createPortal } from 'react-dom'
import type { SongInvitation, SongMode } from '#shared/songs/records'
import { formatTimeOfDay } from '#shared/text/time'
import { QrCode } from '../../controls/qr-code'
import { Dialog } from '../../controls/surfaces/dialog'
import { AddressChoice, type LinkChoice } from '../../lan/link'
import { MARK, marked } from '../../marks'
import { t } from '../../text/i18n'

const TEXTS = {
  receive: {
    title: '手机扫码传歌',
    about: '音频文件或相册视频',
    enlarge: '放大收歌码',
    code: '收歌码',
  },
  share: {
    title: '手机扫码取歌',
    about: '下载原音频文件',
    enlarge: '放大取歌码',
    code: '取歌码',
  },
} satisfies Record<SongMode, object>

interface InvitationProps {
  mode: SongMode
  session: SongInvitation
  choice: LinkChoice
}

/** What phones scan, and until when that lets them in. */
export function Invitation({ mode, session, choice }: InvitationProps) {
  const { link } = choice
  const { title, about } = TEXTS[mode]
  return (
    <div className="song-invitation">
      <div>
        <h2>{t(title)}</h2>
        <p className="soft">{t(about)}</p>
        {link ? (
          <p className="figure">{t('有效至 {0}', [formatTimeOfDay(new Date(session.expiresAt))])}</p>
        ) : (
          <p role="status">{t('未检测到可用局域网，连接后自动恢复二维码')}</p>
        )}
        <details>
          <summary>{t('扫码连不上？')}</summary>
          <p className="soft">
            {t('请将手机和电脑连接到同一局域网。')} {t('可将两台设备连到同一热点，再重新开启传歌。')}
          </p>
        </details>
      </div>
      {link ? <InvitationCode link={link} mode={mode} /> : <span className="song-code" />}
      {choice.links.length > 1 && <AddressChoice {...choice} />}
    </div>
  )
}

/** The code, which opens large enough for a phone across the room. */
function InvitationCode({ link, mode }: { link: string; mode: SongMode }) {
  const [large, setLarge] = useState(false)
  const { enlarge, code } = TEXTS[mode]
  return (
    <>
      <button
        type="button"
        className="song-code"
        aria-label={t(enlarge)}
        title={t(enlarge)}
        onClick={() => setLarge(true)}
      >
        <QrCode text={link} label={t(code)} width={124} quietZone={4} />
      </button>
      {large &&
        createPortal(
          <Dialog
            {...marked(MARK.songTransferPanel, MARK.keyExempt)}
            eyebrow={t('现场传歌')}
            title={t(code)}
            onClose={() => setLarge(false)}
          >
            <div className="song-code-large">
              <QrCode text={link} label={t(code)} width={248} quietZone={4} />
            </div>
          </Dialog>,
          document.body,
        )}
    </>
  )
}
