interface Environment {
  ASSETS: { fetch(request: Request): Promise<Response> }
  caption: 'page' | 'system'
}

/**
 * Answers every address of the page that is no file: with the page's one document. It says whose the
 * title bar is, so that the header never shows twice what the system shows already. The document has
 * no inline scripts: the policy that comes with the request needs nothing from it.
 */
export default {
  async fetch(request: Request, { ASSETS, caption }: Environment): Promise<Response> {
    const page = await ASSETS.fetch(new Request(new URL('/index.html', request.url)))
    if (!page.ok) return page
    const headers = new Headers(page.headers)
    headers.delete('Content-Length')
    const text = (await page.text()).replace('<html', `<html data-caption="${caption}"`)
    return new Response(request.method === 'HEAD' ? null : text, { headers })
  },
}
