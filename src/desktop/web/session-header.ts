import type { DesktopContext } from '../context'
import type { PageRequest } from '../host/host'
import { SESSION_HEADER } from './headers'

/** Audio worklet modules are fetched without a page that owns them. */
const WORKLET_MODULES = new Set([
  '/audio/output-protection-worklet.js',
  '/audio/rise-worklet.js',
  '/ltc-worklet.js',
  '/ltc-output-worklet.js',
])

type Windows = Pick<DesktopContext, 'server' | 'mainWindow' | 'auxiliaryWindows'>

/** The headers of a request of our windows: those that may use the server carry the secret of this run. */
export function sessionHeaders(context: Windows, request: PageRequest): Record<string, string> {
  const headers = Object.fromEntries(
    Object.entries(request.headers).filter(([name]) => name.toLowerCase() !== SESSION_HEADER),
  )
  const { server } = context
  return server && mayUseServer(context, server.origin, request)
    ? { ...headers, [SESSION_HEADER]: server.sessionToken }
    : headers
}

function mayUseServer(context: Windows, origin: string, { address, method, page }: PageRequest): boolean {
  const { mainWindow, auxiliaryWindows } = context
  if (!mainWindow || mainWindow.destroyed || !URL.canParse(address)) return false
  const url = new URL(address)
  if (url.origin !== origin) return false
  if (!page) return method === 'GET' && !url.search && WORKLET_MODULES.has(url.pathname)
  const auxiliary = [...auxiliaryWindows.values()].filter((window) => !window.destroyed)
  return [mainWindow, ...auxiliary].some((window) => window.page === page)
}
