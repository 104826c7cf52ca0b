import { hostname } from 'node:os'

const MAX_NAME = 80

/** A computer's name as others show it: the given one, or what the system calls this computer. */
export function deviceName(given?: unknown, fallback = hostname()): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
  const name = String(given ?? '').replace(/[\u0000-\u001f\u007f]/g, '')
  return name.trim().slice(0, MAX_NAME) || fallback.slice(0, MAX_NAME) || 'Ombrixlive'
}
