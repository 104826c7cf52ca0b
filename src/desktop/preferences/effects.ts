import type { DesktopHost, HostWindow } from '../host/host'
import { setLocale } from '../text/localization'
import type { PreferenceEffect } from './ui-preferences'
import { dialogColours, windowAppearance } from './window-appearance'

/** What the system and the host draw themselves, and the window behind a page that has not painted yet. */
export function applyTheme(
  host: Pick<DesktopHost, 'setColourScheme' | 'dialogs'>,
  theme: unknown,
  window: HostWindow | null = null,
): void {
  const { scheme, main } = windowAppearance(theme)
  host.setColourScheme(scheme)
  host.dialogs.setColours(dialogColours(theme))
  if (window && !window.destroyed) window.setBackground(main)
}

/** What follows a changed preference on the desktop side, in this order. */
export function preferenceEffects(shared: {
  host: Pick<DesktopHost, 'setColourScheme' | 'dialogs'>
  mainWindow(): HostWindow | null
  rebuildMenu(): void
}): PreferenceEffect[] {
  return [
    async (now, before) => {
      if (now.locale === before.locale) return
      await setLocale(now.locale)
      shared.rebuildMenu()
    },
    (now, before) => {
      if (now.theme !== before.theme) applyTheme(shared.host, now.theme, shared.mainWindow())
    },
  ]
}
