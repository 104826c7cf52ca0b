import { english } from '#shared/text/dictionary'
import { fill, type TextValue } from '#shared/text/fill'

export type Locale = 'zh' | 'en'

let locale: Locale = 'zh'

/** The one language of the desktop half; Chinese until the stored preferences are read. */
export function setLocale(value: unknown): void {
  locale = value === 'en' ? 'en' : 'zh'
}

export function getLocale(): Locale {
  return locale
}

export function t(text: string, values: readonly TextValue[] = []): string {
  return fill(locale === 'en' ? (english.get(text) ?? text) : text, values)
}
