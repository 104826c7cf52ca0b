/** A media file is named by the lower-case hexadecimal SHA-256 of its bytes. */
export function isMediaId(value: unknown): value is string {
  return typeof value === 'string' && /^[a-f0-9]{64}$/.test(value)
}

/** The name that the page gives to a long request, so that it can be cancelled or followed. */
export function isRequestId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{8,100}$/.test(value)
}
