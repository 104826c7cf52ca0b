import type { PhoneStageAssistant } from '#shared/remote/records'
import { createStore, type Store } from '../common/store'
import texts from '../text/display.json'
import { type Language, type Translate, translator } from '../text/translate'
import type { HeldFrame } from './frame'
import { keepPreferences, type Preferences, readPreferences } from './preferences'

/** What lies over the display; one thing at a time. */
export type Overlay = 'settings' | 'scale' | 'programme' | 'notice'

export interface AssistantView {
  /** The computer has cues for the people behind the stage at all. */
  readonly isSupported: boolean
  readonly isAvailable: boolean
  readonly state: PhoneStageAssistant | null
  readonly revision: string
  /** The page's steady clock at the newest good answer. */
  readonly answeredAt: number
}

export interface DisplayView {
  readonly frame: HeldFrame | null
  /** The newest answer said that its frame is of now. */
  readonly isAvailable: boolean
  /** The link was refused, or there is none: nothing more is asked. */
  readonly isRefused: boolean
  readonly canSendNotice: boolean
  /** Of the newest answer, in milliseconds. */
  readonly roundTrip: number | null
  readonly assistant: AssistantView
  readonly preferences: Preferences
  readonly overlay: Overlay | null
}

/** The record that all parts of the page share. */
export interface DisplayPage extends Store<DisplayView> {
  /** Changes the display for this browser, and keeps it so. */
  prefer(patch: Partial<Preferences>): void
  readonly language: Language
  readonly theme: 'dark' | 'light'
  readonly shown: Preferences['view']
  readonly t: Translate
}

export function createPage(isRefused: boolean): DisplayPage {
  const store = createStore<DisplayView>({
    frame: null,
    isAvailable: false,
    isRefused,
    canSendNotice: false,
    roundTrip: null,
    assistant: { isSupported: false, isAvailable: false, state: null, revision: '', answeredAt: 0 },
    preferences: readPreferences(),
    overlay: null,
  })
  const language = (): Language => {
    const { preferences, frame } = store.view
    return preferences.language === 'auto' ? (frame?.locale ?? 'zh') : preferences.language
  }
  return {
    get view() {
      return store.view
    },
    set: store.set,
    draw: store.draw,
    prefer(patch) {
      const preferences = { ...store.view.preferences, ...patch }
      keepPreferences(preferences)
      store.set({ preferences })
    },
    get language() {
      return language()
    },
    get theme() {
      const { preferences, frame } = store.view
      return preferences.theme === 'auto' ? (frame?.theme ?? 'dark') : preferences.theme
    },
    get shown() {
      const { preferences, assistant } = store.view
      return preferences.view === 'assistant' && !assistant.isSupported ? 'monitor' : preferences.view
    },
    t: translator(texts, language),
  }
}

export const isOnline = ({ isAvailable, isRefused }: DisplayView): boolean => isAvailable && !isRefused

/** What the card does, as a source text. What was told before the connection broke says nothing of now. */
export function playState(view: DisplayView): string {
  const { frame } = view
  if (frame?.isPlaying) return isOnline(view) ? '正在播放' : '断线前在播'
  return frame?.trackId ? '待命 / 暂停' : '等待曲目'
}
