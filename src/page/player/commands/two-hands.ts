import type { NavigationDirection } from '#shared/show/order/navigation'
import type { OutputBus } from '../../audio/decks/deck'
import type { PlayerCore } from '../core/core'
import type { Refusal } from '../core/guards'
import type { Caller, Person } from '../core/moments'
import type { NavigationOps } from '../core/ops'
import type { SelectionRecord } from '../core/state'

/** So soon after one person's command, no other one has seen what came of it: he still means what was there before. */
const UNSEEN_MS = 500

/** Lets the operator's key and a phone that mean the same at the same moment do it once. */
export function createTwoHands({ env, store, moments, ops }: PlayerCore) {
  /** What sounded before a phone's command that nobody at the computer has seen yet. */
  let before: { readonly at: number; readonly ids: readonly string[] } | null = null

  /** What the operator has selected, where a phone has chosen something else since. */
  let own: {
    readonly at: number
    readonly selection: SelectionRecord
    readonly since: SelectionRecord
  } | null = null

  const playing = () =>
    ops.readDecks().flatMap(({ id, phase, stop }) => (phase === 'silent' || stop ? [] : [id]))
  const unseen = () => (before && env.now() - before.at < UNSEEN_MS ? before.ids : null)
  /** The next key is an answer to what is seen by then. */
  const once = (isDone: boolean) => {
    if (isDone) before = null
    return isDone
  }

  moments.on('command', ({ by }) => {
    if (by === 'operator') before = null
    // One command of a phone can lead to others.
    if (by === 'phone' && !unseen()) before = { at: env.now(), ids: playing() }
  })

  const ownSelection = (now: SelectionRecord) =>
    own?.since === now && env.now() - own.at < UNSEEN_MS ? own.selection : null
  moments.on('phoneSelected', ({ before }) => {
    own = { at: env.now(), selection: ownSelection(before) ?? before, since: store.get().selection }
  })

  return {
    /** The key means the cards that were selected when the operator reached for it. */
    giveSelectionBack(): void {
      const selection = ownSelection(store.get().selection)
      if (selection?.primaryId) ops.setSelection(selection.primaryId, selection.ids)
    },

    /** The key was to pause or go on, and a phone has just done it. */
    hasToggled(): boolean {
      const earlier = unseen()
      return once(earlier !== null && earlier.length > 0 !== playing().length > 0)
    },

    /** The key was to play these cards, and a phone has just started them. */
    hasStarted(ids: readonly string[]): boolean {
      const earlier = unseen()
      if (!earlier || ids.length === 0) return false
      const now = playing()
      return once(ids.every((id) => now.includes(id) && !earlier.includes(id)))
    },
  }
}

type Step = (direction: NavigationDirection, by: Person) => Promise<Refusal | null>

/** The newest way on to another card: a step, or the start of the very card that the next step would have brought. */
interface GoneOn {
  readonly direction: NavigationDirection
  readonly bus: OutputBus
  readonly by: Caller
  readonly at: number
  readonly outcome: ReturnType<Step>
  /** As it stood then: whoever selects another card means that by his next step. */
  readonly selection: SelectionRecord
  /** Where they sound on top of what played before; a step would have ended that. */
  readonly layers?: readonly string[] | undefined
}

/**
 * Two people who go to the next card at the same moment mean the same card, however each of them starts it, and so does
 * somebody whose key meets a sequence, a marker or a plan. One phone never steps twice so soon.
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
    newest = { ...now(), direction: 1, bus: route, by, outcome: Promise.resolve(null), layers }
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
    if (newest && isUnseen && isSame && (by === 'phone' || newest.by !== by)) {
      // His next press is a step of its own, also when a phone has joined meanwhile.
      if (by === 'operator') newest = { ...newest, by }
      endOthers(newest)
      return newest.outcome
    }
    if (tap?.isOvertaken) return Promise.resolve({})
    const outcome = step(direction, by)
    // What it commands itself has been told by now: whatever else comes makes the next step another one.
    newest = { ...now(), direction, bus, by, outcome }
    return outcome
  }
}
