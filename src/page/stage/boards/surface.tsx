import { type RefObject, useState } from 'react'
import { DisplayLink, useDisplayWay } from '../../remote/display/display-link'
import type { ChangeDisplay, MonitorPreferences } from '../display-settings'
import { type NoticeDurationChoice, NoticeEditor } from '../notice/notice-editor'
import type { BoardChoices, Choose } from './choices'
import { DisplayMenu } from './display-menu'
import { ScaleDialog } from './scale-dialog'

export type OpenSurface = 'menu' | 'link' | 'scale' | 'notice' | 'programs' | null

interface BoardSurfaceProps {
  open: OpenSurface
  onOpen: (surface: OpenSurface) => void
  /** The button of the display menu. */
  menu: RefObject<HTMLElement | null>
  /** That of the link for phones. */
  link: RefObject<HTMLElement | null>
  choices: BoardChoices
  choose: Choose
  preferences: MonitorPreferences
  change: ChangeDisplay
  lyricsEnabled: boolean
  /** What the notice on this board says. */
  noticeText: string
}

/** What lies over a board to change it. It stands outside what is magnified, and keeps its own size. */
export function BoardSurface(props: BoardSurfaceProps) {
  const { open, onOpen, menu, link, choices, choose, preferences, change, lyricsEnabled, noticeText } = props
  const [duration, setDuration] = useState<NoticeDurationChoice>('60000')
  const way = useDisplayWay()
  const onClose = () => onOpen(null)
  switch (open) {
    case 'menu':
      return (
        <DisplayMenu
          opener={menu}
          {...{ choices, choose, preferences, change, lyricsEnabled, onClose }}
          onScale={() => onOpen('scale')}
        />
      )
    case 'link':
      return <DisplayLink opener={link} way={way} onClose={onClose} />
    case 'scale':
      return <ScaleDialog scale={preferences.scale} {...{ change, onClose }} />
    case 'notice':
      return <NoticeEditor text={noticeText} {...{ duration, onClose }} onDuration={setDuration} />
    default:
      return null
  }
}
