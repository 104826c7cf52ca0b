import type { NavigationDirection } from '#shared/show/order/navigation'
import type { OutputBus } from '../../audio/decks/deck'
import type { PlayerCore } from '../core/core'
import type { Refusal } from '../core/guards'
import type { Caller, Person } from '../core/moments'
import type { NavigationOps } from '../core/ops'
import type { SelectionRecord } from '../core/state'
import { UNSEEN_MS } from './two-hands'

type Step = (direction: NavigationDirection, by: Person) => Promise<Refusal | null>

/** The newest way on to another card: a step, or the start of the very card that the next step would have brought. */
interface GoneOn {
  readonly direction: NavigationDirection
  readonly bus: OutputBus
  readonly by: Caller
  readonly isStep: boolean
  readonly at: number
  readonly outcome: ReturnType<Step>
  /** As it stood then: whoever selects another card means that by his next step. */
  readonly selection: SelectionRecord
  /** Where they sound on top of what played before; a step would have ended that. */
  readonly layers?: readonly string[] | undefined
}

/**
 * Two people who go to the next card at the same moment mean the same card, however each of them starts it, and so does
 * somebody whose key meets a sequence, a marker or a plan. One phone never steps twice so soon: two have done it.
 */
export function stepTogether(
  { env, store, moments, ops }: PlayerCore,
  step: Step,
): NavigationOps['navigateTrack'] {
  let newest: GoneOn | null = null
  const now = () => ({ at: env.now(), selection: store.get().selection })
  moments.on('command', ({ kind, by, cards }) => {
    newest = null
    if ((kind !== 'start' && kind !== 'group') || by === 'sync') return
    const { track, route } = ops.navigationDecision(1)
    if (!track || !cards.some(({ id, bus }) => id === track.id && bus === route)) return
    const layers = track.solo ? undefined : cards.map(({ id }) => id)
    const outcome = Promise.resolve(null)
    newest = { ...now(), direction: 1, bus: route, by, isStep: false, outcome, layers }
  })

  function endOthers({ bus, layers }: GoneOn): void {
    for (const deck of ops.readDecks()) {
      const isOther = deck.bus === bus && deck.phase !== 'silent' && !layers?.includes(deck.id)
      if (layers && isOther && !deck.stop) ops.fadeAndStopDeck(deck.id)
    }
  }

  return (direction, by = 'operator', tap) => {
    const bus = by === 'phone' ? 'main' : ops.navigationDecision(direction).route
    const isUnseen = (tap?.at ?? env.now()) - (newest?.at ?? 0) < UNSEEN_MS
    const isSame =
      newest?.direction === direction && newest.bus === bus && newest.selection === store.get().selection
    const isOther = newest?.by !== by || (by === 'phone' && newest.isStep)
    if (newest && isUnseen && isSame && isOther) {
      // His next press is a step of its own, also when a phone has joined meanwhile.
      if (by === 'operator') newest = { ...newest, by }
      endOthers(newest)
      return newest.outcome
    }
    if (tap?.isOvertaken) return Promise.resolve({})
    const outcome = step(direction, by)
    // What it commands itself has been told by now: whatever else comes makes the next step another one.
    newest = { ...now(), direction, bus, by, isStep: true, outcome }
    return outcome
  }
}
