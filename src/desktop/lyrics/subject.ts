import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { lyricsArea } from './library-area'

export function lyricsSubject(context: DesktopContext): Subject {
  return { settings: [lyricsArea(context)] }
}
