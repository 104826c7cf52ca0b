const MAX_LENGTH = 2048

const isUnsafe = (character: string) => character <= ' ' || character === '\u007f' || character === '\\'

/** Whether published content may carry this link. Opening one is decided once more, and more strictly. */
export function safeLink(raw: unknown): raw is string {
  if (typeof raw !== 'string' || raw.length > MAX_LENGTH) return false
  if (Array.from(raw).some(isUnsafe) || !URL.canParse(raw)) return false
  const { protocol, hostname, username, password } = new URL(raw)
  return (protocol === 'https:' || protocol === 'http:') && hostname !== '' && !username && !password
}
