import type { RefObject } from 'react'
import { Button, type ButtonProps } from '../../controls/button'
import type { IconName } from '../../controls/icon'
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
      <Tool
        ref={link}
        icon="link"
        text={t('扫码查看看板')}
        aria-haspopup="dialog"
        aria-expanded={open === 'link'}
        onClick={() => onOpen(open === 'link' ? null : 'link')}
      />
      {showsLyrics !== undefined && (
        <Tool
          icon="align-center"
          text={t('歌词')}
          pressed={showsLyrics}
          onClick={() => press({ lyrics: !showsLyrics })}
        />
      )}
      <Tool
        icon="info"
        text={t('发送通知')}
        news={noticeShown && t('通知显示中')}
        aria-haspopup="dialog"
        onClick={() => onOpen('notice')}
      />
      <Tool
        icon="paste"
        text={t('提示卡')}
        news={cueWaits && t('有提示卡')}
        pressed={choices.cues}
        onClick={() => press({ cues: !choices.cues })}
      />
      <Tool
        icon="text-file"
        text={t('节目单')}
        aria-haspopup="dialog"
        aria-expanded={open === 'programs'}
        data-monitor-program-toggle=""
        onClick={() => onOpen('programs')}
      />
      <Tool
        ref={menu}
        icon="settings"
        text={`${t('显示')} ⌄`}
        aria-haspopup="dialog"
        aria-expanded={open === 'menu'}
        onClick={() => onOpen(open === 'menu' ? null : 'menu')}
      />
      <Tool
        icon="full-screen"
        text={t(fullScreen ? '退出全屏' : '全屏')}
        pressed={fullScreen}
        {...(fullScreen && { title: t('退出全屏（Esc）') })}
        onClick={() => {
          onOpen(null)
          onFullScreen()
        }}
      />
    </header>
  )
}

interface ToolProps extends ButtonProps {
  icon: IconName
  text: string
  /** What a dot beside it tells. */
  news?: string | false
}

/** On a board that is too narrow for all texts in one line, its icon stands for it. */
function Tool({ text, news, ...rest }: ToolProps) {
  return (
    <Button look="quiet" dense title={text} {...rest} label={news ? `${text} · ${news}` : text}>
      <span className="words">{text}</span>
      {news && <i className="dot" />}
    </Button>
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
