const HASHED = /^(winmm|alsa):[0-9a-f]{64}$/
const NUMBERED = /^coremidi:(-?\d{1,10})$/

/** What MIDI outputs are called on each system. */
const PREFIXES: { readonly [platform: string]: string } = {
  win32: 'winmm:',
  darwin: 'coremidi:',
  linux: 'alsa:',
}

/** How the identifiers of a system begin; undefined where no MIDI output can be had. */
export const outputIdPrefix = (platform: string): string | undefined => PREFIXES[platform]

export function validOutputId(value: unknown, platform: string): value is string {
  const prefix = outputIdPrefix(platform)
  if (typeof value !== 'string' || !prefix || !value.startsWith(prefix)) return false
  if (platform !== 'darwin') return HASHED.test(value)
  const number = Number(NUMBERED.exec(value)?.[1] ?? 0)
  return number !== 0 && number === (number | 0)
}
