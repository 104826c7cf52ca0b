import { type ReactNode, useMemo, useState } from 'react'
import { usePlayer } from '../../player/use-player'
import { useObservable } from '../../use-observable'
import type { LoudnessFeedback } from '../track-audio'
import { OperationFeedback } from './operation-feedback'

/** Shows what became of operations, each in its place on the page. */
export type ShowFeedback = (...operations: LoudnessFeedback['operation'][]) => ReactNode

/**
 * A finished operation is shown beside the very cards that it worked on. What an earlier visit or another choice
 * of cards has left is old news; what still runs is always shown.
 */
export function useFeedback(ids: readonly string[]): { show: ShowFeedback; ignorePresent: () => void } {
  const { trackAudio } = usePlayer()
  const { progress, loudnessFeedback: latest } = useObservable(trackAudio.state)
  const [ignored, setIgnored] = useState(() => (latest && latest.state !== 'running' ? latest.id : 0))
  const inScope = useMemo(() => latest !== null && isSameScope(latest.ids, ids), [latest, ids])
  const isShown = latest !== null && (latest.state === 'running' || (latest.id > ignored && inScope))
  return {
    show: (...operations) =>
      isShown &&
      operations.includes(latest.operation) && (
        <OperationFeedback
          feedback={latest}
          progress={progress}
          scopeChanged={!inScope}
          onCancel={trackAudio.cancel}
        />
      ),
    ignorePresent: () => setIgnored(latest?.id ?? 0),
  }
}

function isSameScope(worked: readonly string[], shown: readonly string[]): boolean {
  const here = new Set(shown)
  return worked.length === shown.length && worked.every((id) => here.has(id))
}
