import { renderToStaticMarkup } from 'react-dom/server'
import type { Locale } from '#shared/preferences/ui-preferences'
import { singleIcon } from '../controls/icon'
import { setUiPreferences } from '../preferences/store'
import { StartupSplash } from './startup-splash'

/** What the document shows before any script has run, until the page draws. The build makes it, so no start waits for that. */
export function drawnSplash(locale: Locale): string {
  setUiPreferences({ locale })
  return `<div id="root">${renderToStaticMarkup(<StartupSplash />)}${singleIcon('brand')}`
}
