import type { Protocol } from 'devtools-protocol'
import type { HostNetwork, PageId, PageRequest } from '../../host'
import type { Session } from '../browser/connection'

export interface RequestRules {
  headers: Parameters<HostNetwork['setHeaderRule']>[0]
  /** False keeps a frame where it is. */
  mayNavigate(address: string, frameId: string): boolean
  /** What the host itself answers under this address, if anything. */
  script(address: string): string | null
}

const LOOPBACK = /^http:\/\/127\.0\.0\.1(:\d+)?\//

/** Holds each request of a page to the loopback server, and each new document, until the rules have spoken. */
export function ruleRequests(
  session: Session,
  page: PageId,
  rules: RequestRules,
  report: (message: string, error: unknown) => void,
): Promise<unknown> {
  const headersOf = (request: Protocol.Network.Request) => {
    const facts: PageRequest = {
      address: request.url,
      method: request.method,
      headers: request.headers,
      page,
    }
    const headers = rules.headers(facts)
    return Object.entries(headers).map(([name, value]) => ({ name, value }))
  }

  session.on('Fetch.requestPaused', ({ requestId, request, resourceType, frameId }) => {
    const answer = (): Promise<unknown> => {
      const script = rules.script(request.url)
      if (script !== null) {
        return session.call('Fetch.fulfillRequest', {
          requestId,
          responseCode: 200,
          responseHeaders: [{ name: 'Content-Type', value: 'text/javascript' }],
          body: Buffer.from(script).toString('base64'),
        })
      }
      if (resourceType === 'Document' && !rules.mayNavigate(request.url, frameId)) {
        return session.call('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      }
      if (!LOOPBACK.test(request.url)) return session.call('Fetch.continueRequest', { requestId })
      try {
        return session.call('Fetch.continueRequest', { requestId, headers: headersOf(request) })
      } catch (error) {
        report('The rule for request headers failed', error)
        return session.call('Fetch.continueRequest', { requestId })
      }
    }
    // A request that the page has given up meanwhile can't be answered any more.
    answer().catch(() => {})
  })
  return session.call('Fetch.enable', {
    patterns: [{ urlPattern: 'http://127.0.0.1*' }, { urlPattern: '*', resourceType: 'Document' }],
  })
}
