import type { RefObject } from 'react'
import { Button } from '../../controls/button'
import { t } from '../../text/i18n'
import type { BoardChoices, Choose } from './choices'
import type { MonitorSnapshot } from './snapshot'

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
  menuOpen: boolean
  onNotice: () => void
  onPrograms: () => void
  onMenu: () => void
  onFullScreen: () => void
}

/** The quietest part of a board: who it is, and what can be chosen. */
export function BoardHeader(props: BoardHeaderProps) {
  const { number, snapshot, choices, choose, showsLyrics, noticeShown, cueWaits } = props
  const { fullScreen, menu, menuOpen, onNotice, onPrograms, onMenu, onFullScreen } = props
  return (
    <header className="board-header">
      <span className="brand">
        OMBRIXLIVE <b>PRO</b>
      </span>
      <span className="name cut">{t('多端看板')}</span>
      <span className="number figure" role="img" aria-label={t('看板 {0}', [number])}>
        {number}
      </span>
      <PlayState snapshot={snapshot} />
      {showsLyrics !== undefined && (
        <Button look="quiet" dense pressed={showsLyrics} onClick={() => choose({ lyrics: !showsLyrics })}>
          {t('歌词')}
        </Button>
      )}
      <Button look="quiet" dense onClick={onNotice}>
        {t('发送通知')}
        {noticeShown && <Dot label="通知显示中" />}
      </Button>
      <Button look="quiet" dense pressed={choices.cues} onClick={() => choose({ cues: !choices.cues })}>
        {t('提示卡')}
        {cueWaits && <Dot label="有提示卡" />}
      </Button>
      <Button look="quiet" dense onClick={onPrograms}>
        {t('节目单')}
      </Button>
      <Button ref={menu} look="quiet" dense aria-expanded={menuOpen} aria-haspopup="dialog" onClick={onMenu}>
        {`${t('显示')} ⌄`}
      </Button>
      <Button
        look="quiet"
        dense
        pressed={fullScreen}
        title={fullScreen ? t('退出全屏（Esc）') : undefined}
        onClick={onFullScreen}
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
