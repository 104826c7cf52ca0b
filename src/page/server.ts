/**
 * Answers every address of the page that is no file: with the page's one document. The document has no
 * inline scripts, so the policy that comes with the request needs nothing from it.
 */
export default {
  fetch(
    request: Request,
    { ASSETS }: { ASSETS: { fetch(request: Request): Promise<Response> } },
  ): Promise<Response> {
    return ASSETS.fetch(new Request(new URL('/index.html', request.url), { method: request.method }))
  },
}
