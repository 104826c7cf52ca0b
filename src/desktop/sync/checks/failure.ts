import { errorCode } from '../../storage/files'

const MAX_MESSAGE = 240

/** One short line: it comes from the system or from another computer. */
const clean = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
  text.replace(/[\u0000-\u001f\u007f]/g, ' ').slice(0, MAX_MESSAGE)

/** What a failed step says for itself. */
export function failure(error: unknown, fallback = 'NETWORK_ERROR'): { code: string; message: string } {
  const message = clean(error instanceof Error ? error.message : String(error))
  const isLate = /opening handshake has timed out/i.test(message)
  return { code: clean(errorCode(error) ?? (isLate ? 'WS_HANDSHAKE_TIMEOUT' : fallback)), message }
}
