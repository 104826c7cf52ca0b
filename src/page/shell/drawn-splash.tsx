import { renderToStaticMarkup } from 'react-dom/server'
import type { Locale } from '#shared/preferences/ui-preferences'
import { iconSprite } from '../controls/icon'
import { setUiPreferences } from '../preferences/store'
import { StartupSplash } from './startup-splash'

/** What the document shows before any script has run. The build draws it, so that no start waits for that. */
export function drawnSplash(locale: Locale): string {
  setUiPreferences({ locale })
  return `${iconSprite}<div id="root">${renderToStaticMarkup(<StartupSplash />)}`
}
