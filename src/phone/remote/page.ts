import { createStore, type Store } from '../common/store'
import type { Language, Translate } from '../text/translate'
import { languageOf, readLanguage, remoteTexts } from './language'
import { readMode } from './mode'
import type { HeldState } from './state'

/** The states of the connection, as source texts. */
export const CONNECTIONS = {
  connecting: '正在连接…',
  connected: '● 已连接',
  unready: '电脑未就绪',
  lost: '连接中断',
  refused: '请重新扫码',
}
export type Side = 'left' | 'right'
export type Mode = 'control' | 'prompt'

/** What more than one part of the page goes by. What the computer says stands in `state` alone. */
export interface RemoteView {
  readonly state: HeldState | null
  readonly connection: keyof typeof CONNECTIONS
  /** A command or a text edit awaits its answer; all but a stop wait for it. */
  readonly sending: boolean
  /** The page doesn't show yet what a command has chosen: what goes by that card waits. */
  readonly settling: boolean
  /** The card that was tapped on this phone, until the page shows it as the selected one. */
  readonly tapped: string
  readonly message: Message
  /** Empty follows the computer. */
  readonly chosenLanguage: Language | ''
  readonly mode: Mode
  readonly settingsOpen: boolean
  /** Where the volume panel stands; null while it is closed. */
  readonly volumeSide: Side | null
  /** The prompter's transport lies over the library. */
  readonly consoleOpen: boolean
  /** The prompter shows the lyrics of the playing card. */
  readonly lyricsChosen: boolean
  /** A dialog lies open in which somebody writes: nothing behind it acts. */
  readonly writing: boolean
}

/** A source text; "{0}" in it is the failure. */
export interface Message {
  readonly text: string
  readonly failure?: string
  readonly isError?: boolean
}

/** The record that all parts of the page share. */
export interface RemotePage extends Store<RemoteView> {
  readonly language: Language
  readonly t: Translate
}

export function createPage(): RemotePage {
  const store = createStore<RemoteView>({
    state: null,
    connection: 'connecting',
    sending: false,
    settling: false,
    tapped: '',
    message: { text: '仅控制电脑播放，手机不输出音频。' },
    chosenLanguage: readLanguage(),
    mode: readMode(),
    settingsOpen: false,
    volumeSide: null,
    consoleOpen: false,
    lyricsChosen: false,
    writing: false,
  })
  const language = () => languageOf(store.view)
  return {
    get view() {
      return store.view
    },
    set: store.set,
    draw: store.draw,
    get language() {
      return language()
    },
    t: remoteTexts(language),
  }
}

export const isConnected = ({ connection }: RemoteView): boolean => connection === 'connected'
/** What was told before the connection broke says nothing of now. */
export const playsNow = (view: RemoteView): boolean => isConnected(view) && view.state?.isPlaying === true
/** The label of what plays, as a source text; `otherwise` while nothing does. */
export const playingLabel = (view: RemoteView, otherwise: string): string => {
  if (!view.state?.isPlaying) return otherwise
  if (!playsNow(view)) return '断线前在播'
  return view.state.isFading ? '正在淡出' : '当前在播'
}
/** A command would be sent now. */
export const isFree = (view: RemoteView): boolean => isConnected(view) && !view.sending && !view.writing
