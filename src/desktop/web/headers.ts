/** Named here once; the page's scripts never see its value. */
export const SESSION_HEADER = 'x-ombrix-local-session'

const POLICY = [
  "default-src 'self' blob: data:",
  "base-uri 'self'",
  "form-action 'none'",
  "object-src 'none'",
  "frame-ancestors 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' blob: data:",
  "font-src 'self' data:",
  "media-src 'self' blob: data:",
  "connect-src 'self' blob:",
].join('; ')

/** The content-security policy of the page; a rendered document may bring a nonce for its own scripts. */
export function contentPolicy(scriptSource?: string): string {
  return scriptSource ? POLICY.replace("script-src 'self'", `script-src 'self' ${scriptSource}`) : POLICY
}

export type Headers = Record<string, string>

/** On every answer of the server. */
export function commonHeaders(policy = POLICY): Headers {
  return {
    'Content-Security-Policy': policy,
    'Cross-Origin-Opener-Policy': 'same-origin',
    'Referrer-Policy': 'no-referrer',
    'X-Content-Type-Options': 'nosniff',
    'X-Frame-Options': 'DENY',
  }
}
