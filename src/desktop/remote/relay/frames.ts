import { isRecord } from '#shared/values'

/** The largest frame, either way, and the most that may wait to be sent. */
export const MAX_FRAME = 4 * 1024 * 1024

export type Frame = Readonly<Record<string, unknown>> & { readonly type?: unknown }

export const isTime = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/** A message of the relay; null for what is none. */
export function readFrame(data: unknown, isBinary: boolean): Frame | null {
  if (isBinary) return null
  try {
    const frame: unknown = JSON.parse(String(data))
    return isRecord(frame) ? frame : Array.isArray(frame) ? {} : null
  } catch {
    return null
  }
}
