import { refusalMessage } from '#shared/text/refusal-prefix'
import checks from '../../shared/text/english/checks.json'
import heard from '../../shared/text/english/phone.json'
import { kept } from '../common/storage'
import refusals from '../text/refusals.json'
import texts from '../text/remote.json'
import { type Language, type Translate, translator } from '../text/translate'
import type { RemoteView } from './page'

const KEY = 'ombrix-remote-locale'

export const isLanguage = (value: unknown): value is Language => value === 'zh' || value === 'en'

/** What this phone's user has chosen; empty follows the computer. */
export function readLanguage(): Language | '' {
  const chosen = kept.read(KEY)
  return isLanguage(chosen) ? chosen : ''
}
export const keepLanguage = (language: Language): void => kept.write(KEY, language)

const ofBrowser: Language = /^en(-|$)/i.test(navigator.language) ? 'en' : 'zh'

export function languageOf({ chosenLanguage, state }: RemoteView): Language {
  return chosenLanguage || (isLanguage(state?.locale) ? state.locale : ofBrowser)
}

export const remoteTexts = (language: () => Language): Translate =>
  translator({ ...checks, ...heard, ...refusals, ...texts }, language)

/** The words of a failure, as computer or relay gave them, without a full stop: more may follow. */
export const failureText = (t: Translate, text: string): string =>
  t((refusalMessage(text) ?? text) || '连接失败').replace(/[.。]$/, '')
