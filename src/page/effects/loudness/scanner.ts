import { clearedLoudness, type LoudnessFields } from '#shared/effects/loudness-fields'
import type { AudioTrack } from '#shared/show/records'
import { failureText } from '#shared/text/failure-text'
import { measuredFields } from './measured'
import { change, current, type LoudnessWork, statusOf } from './work'

type Measured = LoudnessFields | { readonly failure: string }

/** Measures the files of these cards, each only once, and writes what it finds to all cards that have the file. */
export function createScanner(work: LoudnessWork, tracks: readonly AudioTrack[]) {
  const { audio, operation, requireQuiet, player } = work
  const found = new Map<string, Measured>()

  async function measure(mediaId: string): Promise<Measured> {
    const answer = await operation.job('loudness', (jobId) =>
      audio.analyze(mediaId, { jobId }).catch((error: unknown) => ({ failure: failureText(error) })),
    )
    if ('failure' in answer) return answer
    return measuredFields(mediaId, answer, player.env.wallClock())
  }

  /** The identifier names the very bytes: what was measured of them before is still right when a new try fails. */
  function patchFor(track: AudioTrack, mediaId: string, result: Measured): LoudnessFields | null {
    if (!('failure' in result)) return result
    if (statusOf(track) === 'measured') return null
    return {
      ...clearedLoudness,
      loudnessMeasurementMediaId: mediaId,
      loudnessAnalysisStatus: 'error',
      loudnessAnalysisError: result.failure,
      loudnessMeasuredAt: player.env.wallClock(),
    }
  }

  return {
    isKnown: ({ mediaId }: AudioTrack) => found.has(mediaId!),
    hasFailed: ({ mediaId }: AudioTrack) => 'failure' in (found.get(mediaId!) ?? {}),
    async scan(track: AudioTrack): Promise<void> {
      const mediaId = track.mediaId!
      const result = await measure(mediaId)
      found.set(mediaId, result)
      current(work, track)
      requireQuiet()
      const same = tracks.filter((other) => other.mediaId === mediaId).map(({ id }) => id)
      change(work, same, (now) => (now.mediaId === mediaId ? patchFor(now, mediaId, result) : null))
    },
  }
}
