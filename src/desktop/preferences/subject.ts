import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { setLocale } from '../text/localization'
import { applyTheme } from './effects'

export function preferencesSubject({ host, preferences }: DesktopContext): Subject {
  return {
    start: [
      { early: true, run: () => preferences.load(), failure: '无法读取界面设置，使用默认设置' },
      {
        early: true,
        run: () => {
          const { locale, theme } = preferences.getUiPreferences()
          setLocale(locale)
          applyTheme(host, theme)
        },
      },
    ],
    operations: {
      'ombrixDesktop.getUiPreferences': () => preferences.getUiPreferences(),
      'ombrixDesktop.setUiPreferences': (_, record) => preferences.setUiPreferences(record),
    },
    closing: { queues: [preferences.writes] },
  }
}
