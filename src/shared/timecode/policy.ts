import type { TrackTimecodePolicy } from '#shared/show/records'
import { isRecord } from '#shared/values'
import { parseTimecodeOffset } from './frames'
import type { TimecodeRate } from './rates'

type Mode = TrackTimecodePolicy['mode']

/** How a card takes part: `offset` is the timecode at its IN point, in seconds. */
export type ResolvedTimecode =
  | {
      readonly enabled: true
      readonly offset: number
      readonly mode: 'inherit' | 'custom'
      readonly error?: never
    }
  | { readonly enabled: false; readonly offset: 0; readonly mode: Mode; readonly error?: string }

const UNUSABLE = '曲目时间码设置无效，已停止时间码输出或跟随。'
const UNFIT = '曲目时间码起点与当前帧率不匹配，请检查 HH:MM:SS:FF 和丢帧边界。'

/** `policy` comes out of a stored show, and may be anything. */
export function resolveTrackTimecode(
  policy: unknown,
  globalStart: string,
  fps: TimecodeRate,
): ResolvedTimecode {
  const mode = policy === undefined ? 'inherit' : isRecord(policy) ? policy.mode : null
  if (mode === 'off') return { enabled: false, offset: 0, mode }
  if (mode !== 'inherit' && mode !== 'custom')
    return { enabled: false, offset: 0, mode: 'off', error: UNUSABLE }
  const start = mode === 'custom' ? (policy as { start?: unknown }).start : globalStart
  const offset = typeof start === 'string' ? parseTimecodeOffset(start, fps) : null
  return offset === null ? { enabled: false, offset: 0, mode, error: UNFIT } : { enabled: true, offset, mode }
}
