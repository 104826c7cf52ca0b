import type { LyricsDocument } from '#shared/lyrics/records'
import type { MonitorReply, MonitorReplySnapshot } from '#shared/remote/records'
import { clamp } from '#shared/values'
import { merge as mergeLyrics } from '../common/lyrics/lyrics-view'

const OLDEST_MS = 300_000

/** The newest frame, with everything that answers leave out because the phone holds it. */
export type HeldFrame = Omit<MonitorReplySnapshot, 'programs' | 'lyrics'> & {
  readonly programs: NonNullable<MonitorReplySnapshot['programs']>
  readonly lyrics: LyricsDocument | null
  /** When it was made, by the clock of whoever answered. */
  readonly capturedAt: number
}

/** An answer without a frame leaves the last one on the screen. */
export function mergeFrame(previous: HeldFrame | null, reply: MonitorReply): HeldFrame | null {
  const { snapshot, serverNow, snapshotAgeMs } = reply
  if (!Number.isFinite(snapshot?.position)) return previous
  const frame = snapshot!
  const sameShow = previous?.programProjectId === frame.programProjectId ? previous : null
  return mergeLyrics<Omit<HeldFrame, 'lyrics'> & Pick<MonitorReplySnapshot, 'lyrics'>>(
    previous,
    {
      ...frame,
      programs: frame.programs ?? sameShow?.programs ?? [],
      capturedAt: serverNow - clamp(snapshotAgeMs || 0, 0, OLDEST_MS),
    },
    'trackId',
  )
}
