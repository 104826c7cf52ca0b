import type { Locale } from '#shared/preferences/ui-preferences'

interface Environment {
  ASSETS: { fetch(request: Request): Promise<Response> }
  caption: 'page' | 'system'
  locale: Locale
}

/** Drawn by the build, with its icons. */
declare const SPLASH: Readonly<Record<Locale, string>>

const FIRST_SCRIPT = /<script\s+src="(\/ui-start\.js)">/

/**
 * Answers every address of the page that is no file: with the page's one document. All that its first frame needs
 * stands in it: the splash, its styles, and the script that sets the theme, under the nonce of this answer's policy.
 * It also says whose the title bar is, so that the header never shows twice what the system shows already.
 */
export default {
  async fetch(request: Request, { ASSETS, caption, locale }: Environment): Promise<Response> {
    const file = (path: string) => ASSETS.fetch(new Request(new URL(path, request.url)))
    const [page, script] = await Promise.all([file('/index.html'), file('/ui-start.js')])
    if (!page.ok) return page
    const headers = new Headers(page.headers)
    headers.delete('Content-Length')
    const nonce = /'nonce-([^']+)'/.exec(request.headers.get('Content-Security-Policy') ?? '')?.[1]
    const firstScript = await script.text()
    const text = (await page.text())
      .replace('<html', `<html data-caption="${caption}"`)
      .replace(FIRST_SCRIPT, (tag) => (nonce && script.ok ? `<script nonce="${nonce}">${firstScript}` : tag))
      .replace('<div id="root">', () => SPLASH[locale])
    return new Response(request.method === 'HEAD' ? null : text, { headers })
  },
}
