import type { Page } from 'playwright-core'
import { CONTROL_SCENES } from './control-scenes'
import { EDITING_SCENES } from './editing-scenes'
import { EFFECTS_SCENES } from './effects-scenes'
import { LIBRARY_SCENES } from './library-scenes'
import { LYRICS_SCENES } from './lyrics-scenes'
import { MENU_SCENES } from './menu-scenes'
import { PACKAGE_SCENES } from './package-scenes'
import { PHONE_SCENES } from './phone-scenes'
import { RECORDING_SCENES } from './recording-scenes'
import { REMOTE_SCENES } from './remote-scenes'
import { SCHEDULE_SCENES } from './schedule-scenes'
import { SONGS_SCENES } from './songs-scenes'
import { SOUND_SCENES } from './sound-scenes'
import { STAGE_SCENES } from './stage-scenes'
import { SYNC_SCENES } from './sync-scenes'
import { TIMECODE_SCENES } from './timecode-scenes'
import { select, TRANSPORT_SCENES } from './transport-scenes'

/** One picture of the program, taken in every theme and language. */
export interface Scene {
  name: string
  /** The document; by default the main window's own. */
  path?: string
  width?: number
  height?: number
  /** The themes in which it looks different; by default all. */
  themes?: readonly string[]
  /** The interface scale in percent. */
  scale?: number
  /** The pointer stays where `arrange` has left it: it holds something. */
  held?: boolean
  /** Brings the window into the state that is to be seen, and answers how to leave it again. */
  arrange?: (page: Page) => Promise<(() => Promise<unknown>) | undefined>
  /** The window of which the picture is taken; by default the main one. */
  target?: (page: Page) => Page
}

export const SCENES: readonly Scene[] = [
  {
    name: 'main',
    // Wherever the pictures of the theme before have led.
    async arrange(page) {
      await select(page, '颁奖背景乐')
      return undefined
    },
  },
  { name: 'main-small', width: 1040, height: 700 },
  { name: 'main-scale-80', scale: 80 },
  { name: 'main-scale-150', scale: 150 },
  { name: 'main-small-scale-200', width: 1040, height: 700, scale: 200 },
  ...MENU_SCENES,
  ...REMOTE_SCENES,
  ...SYNC_SCENES,
  ...CONTROL_SCENES,
  ...TIMECODE_SCENES,
  ...EFFECTS_SCENES,
  ...LIBRARY_SCENES,
  ...TRANSPORT_SCENES,
  ...PACKAGE_SCENES,
  ...RECORDING_SCENES,
  ...SCHEDULE_SCENES,
  ...SONGS_SCENES,
  ...SOUND_SCENES,
  ...LYRICS_SCENES,
  ...EDITING_SCENES,
  ...STAGE_SCENES,
  ...PHONE_SCENES,
  { name: 'sheet', path: '/sheet.html' },
  { name: 'sheet-scale-80', path: '/sheet.html', scale: 80 },
  { name: 'sheet-scale-200', path: '/sheet.html', scale: 200 },
]
