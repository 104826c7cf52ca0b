import type { RefObject } from 'react'
import { Button } from '../../controls/button'
import { t } from '../../text/i18n'
import type { BoardChoices, Choose } from './choices'
import type { MonitorSnapshot } from './snapshot'
import type { OpenSurface } from './surface'

interface BoardHeaderProps {
  number: number
  snapshot: MonitorSnapshot
  choices: BoardChoices
  choose: Choose
  /** Undefined while displays show no lyrics at all. */
  showsLyrics: boolean | undefined
  noticeShown: boolean
  cueWaits: boolean
  fullScreen: boolean
  menu: RefObject<HTMLButtonElement | null>
  link: RefObject<HTMLButtonElement | null>
  open: OpenSurface
  onOpen: (surface: OpenSurface) => void
  onFullScreen: () => void
}

/** The quietest part of a board: who it is, and what can be chosen. */
export function BoardHeader(props: BoardHeaderProps) {
  const { number, snapshot, choices, choose, showsLyrics, noticeShown, cueWaits } = props
  const { fullScreen, menu, link, open, onOpen, onFullScreen } = props
  /** Whatever is pressed here, the display menu closes. */
  const press = (patch: Partial<BoardChoices>) => {
    choose(patch)
    onOpen(null)
  }
  return (
    <header className="board-header">
      <span className="who">
        <span>
          OMBRIXLIVE <b>PRO</b>
        </span>
        <span>{t('多端看板')}</span>
      </span>
      <span className="number figure" role="img" aria-label={t('看板 {0}', [number])}>
        {number}
      </span>
      <PlayState snapshot={snapshot} />
      {showsLyrics !== undefined && (
        <Button look="quiet" dense pressed={showsLyrics} onClick={() => press({ lyrics: !showsLyrics })}>
          {t('歌词')}
        </Button>
      )}
      <Button look="quiet" dense aria-haspopup="dialog" onClick={() => onOpen('notice')}>
        {t('发送通知')}
        {noticeShown && <Dot label="通知显示中" />}
      </Button>
      <Button look="quiet" dense pressed={choices.cues} onClick={() => press({ cues: !choices.cues })}>
        {t('提示卡')}
        {cueWaits && <Dot label="有提示卡" />}
      </Button>
      <Button
        look="quiet"
        dense
        icon="text-file"
        aria-haspopup="dialog"
        aria-expanded={open === 'programs'}
        data-monitor-program-toggle=""
        onClick={() => onOpen('programs')}
      >
        {t('节目单')}
      </Button>
      <Button
        ref={link}
        look="quiet"
        dense
        aria-haspopup="dialog"
        aria-expanded={open === 'link'}
        onClick={() => onOpen(open === 'link' ? null : 'link')}
      >
        {t('扫码查看看板')}
      </Button>
      <Button
        ref={menu}
        look="quiet"
        dense
        aria-haspopup="dialog"
        aria-expanded={open === 'menu'}
        onClick={() => onOpen(open === 'menu' ? null : 'menu')}
      >
        {`${t('显示')} ⌄`}
      </Button>
      <Button
        look="quiet"
        dense
        pressed={fullScreen}
        title={fullScreen ? t('退出全屏（Esc）') : undefined}
        onClick={() => {
          onOpen(null)
          onFullScreen()
        }}
      >
        {t(fullScreen ? '退出全屏' : '全屏')}
      </Button>
    </header>
  )
}

function PlayState({ snapshot: { track, isPlaying } }: { snapshot: MonitorSnapshot }) {
  const [sign, words] = isPlaying ? ['●', '正在播放'] : track ? ['Ⅱ', '待命 / 暂停'] : ['○', '等待曲目']
  return (
    <span className="state" data-playing={isPlaying}>
      {`${sign} ${t(words)}`}
    </span>
  )
}

const Dot = ({ label }: { label: string }) => <i className="dot" role="img" aria-label={t(label)} />
