import { safeLink } from './safe-link'

/** Lines and tabs are part of a text; other control characters are not. */
const CONTROL = /[^\P{Cc}\t\n\r\u0080-\u009f]/u

/** A published text without the blanks around it. */
export function publishedText(value: unknown, limit: number, { blank = false } = {}): string {
  const usable = typeof value === 'string' && value.length <= limit && !CONTROL.test(value)
  if (!usable || (!blank && value.trim() === '')) throw new Error('Invalid help text')
  return value.trim()
}

export function publishedLink(value: unknown, failure: string): string {
  if (!safeLink(value) || !value.startsWith('https://')) throw new Error(failure)
  return value
}

export const isRevision = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) >= 0
