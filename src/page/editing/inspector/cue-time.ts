import { formatTime } from '#shared/text/time'

/** Minutes and whole seconds, as a cue point's field shows them. */
export function cueInputValue(seconds: unknown): string {
  return formatTime(Math.round(Math.max(0, Number(seconds) || 0)))
}

/** Seconds of a typed "m:ss", with tenths at most; undefined for anything else. */
export function parseCueInput(text: string): number | undefined {
  const [, minutes, seconds] = /^(\d{1,3})\s*[:：]\s*([0-5]?\d(?:\.\d)?)$/.exec(text.trim()) ?? []
  return minutes === undefined ? undefined : Number(minutes) * 60 + Number(seconds)
}
