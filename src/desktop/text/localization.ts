import { fill, type TextValue } from '#shared/text/fill'

export type Locale = 'zh' | 'en'

let locale: Locale = 'zh'
/** Loaded when it is first needed: no Chinese start waits for it. */
let english: ReadonlyMap<string, string> | undefined

/** The one language of the desktop half; Chinese until the stored preferences are read. */
export async function setLocale(value: unknown): Promise<void> {
  locale = value === 'en' ? 'en' : 'zh'
  if (locale === 'en') english ??= (await import('#shared/text/dictionary')).english
}

export function getLocale(): Locale {
  return locale
}

export function t(text: string, values: readonly TextValue[] = []): string {
  return fill(locale === 'en' ? (english?.get(text) ?? text) : text, values)
}
