import { renderToStaticMarkup } from 'react-dom/server'
import type { Locale } from '#shared/preferences/ui-preferences'
import { iconSprite } from './controls/icon'
import { setUiPreferences } from './preferences/store'
import { StartupSplash } from './shell/startup-splash'

interface Environment {
  ASSETS: { fetch(request: Request): Promise<Response> }
  caption: 'page' | 'system'
  locale: Locale
}

/** The splash is drawn with the document, so that the operator sees it before the page's scripts have run. */
function splash(locale: Locale): string {
  setUiPreferences({ locale })
  return renderToStaticMarkup(<StartupSplash />)
}

/**
 * Answers every address of the page that is no file: with the page's one document. It says whose the
 * title bar is, so that the header never shows twice what the system shows already. The document has
 * no inline scripts: the policy that comes with the request needs nothing from it.
 */
export default {
  async fetch(request: Request, { ASSETS, caption, locale }: Environment): Promise<Response> {
    const page = await ASSETS.fetch(new Request(new URL('/index.html', request.url)))
    if (!page.ok) return page
    const headers = new Headers(page.headers)
    headers.delete('Content-Length')
    const text = (await page.text())
      .replace('<html', `<html data-caption="${caption}"`)
      .replace('<div id="root">', () => `${iconSprite}<div id="root">${splash(locale)}`)
    return new Response(request.method === 'HEAD' ? null : text, { headers })
  },
}
