import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

const VARIABLES = ['http_proxy', 'https_proxy', 'HTTP_PROXY', 'HTTPS_PROXY']

/**
 * Requests of the program itself. Node's own `fetch` goes past a proxy, and what knows proxies is large: it is
 * loaded only where there is one.
 */
export function programFetch(buildFolder: string, environment: NodeJS.ProcessEnv): typeof fetch {
  if (!VARIABLES.some((name) => environment[name])) return fetch
  const file = pathToFileURL(join(buildFolder, 'desktop', 'proxied-fetch.js')).href
  return async (input, init) => {
    const { proxiedFetch }: typeof import('./proxied-fetch') = await import(/* @vite-ignore */ file)
    return proxiedFetch(input, init)
  }
}
