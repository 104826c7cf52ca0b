import type { UiPreferences } from '#shared/preferences/ui-preferences'

/** What the document itself shows of the preferences. */
export function dressDocument(
  { documentElement }: Document,
  { theme, locale }: Pick<UiPreferences, 'theme' | 'locale'>,
): void {
  documentElement.dataset.theme = theme
  documentElement.lang = locale === 'en' ? 'en' : 'zh-CN'
}
