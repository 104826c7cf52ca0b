import { type RefObject, useMemo, useState } from 'react'
import { useDerived } from '../../player/use-player'
import { DisplayLink, useDisplayWay } from '../../remote/display/display-link'
import type { ChangeDisplay, MonitorPreferences } from '../display-settings'
import { type NoticeDurationChoice, NoticeEditor } from '../notice/notice-editor'
import { MonitorPrograms } from '../programme/monitor-programs'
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

/** The one thing that lies over a board. It stands outside what is magnified, and keeps its own size. */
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
    case 'programs':
      return <ShowPrograms onClose={onClose} />
    default:
      return null
  }
}

/** The running orders of the show that is open now. */
function ShowPrograms({ onClose }: { onClose: () => void }) {
  const tracks = useDerived((derived) => derived.activeProject())?.tracks
  const programs = useMemo(() => tracks?.filter((card) => card.kind === 'program') ?? [], [tracks])
  return <MonitorPrograms programs={programs} onClose={onClose} />
}
