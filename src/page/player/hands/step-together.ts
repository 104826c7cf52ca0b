import type { NavigationDirection } from '#shared/show/order/navigation'
import { isAudioTrack } from '#shared/show/records'
import type { OutputBus } from '../../audio/decks/deck'
import type { PlayerCore } from '../core/core'
import type { Refusal } from '../core/guards'
import type { Caller, MeantCard, Person } from '../core/moments'
import type { NavigationDecision, NavigationOps } from '../core/ops'
import type { SelectionRecord } from '../core/state'
import { standAt, startList } from '../starting/playback-lists'
import { planBegins } from './plan-begins'
import { seenSelection } from './seen-selection'
import { UNSEEN_MS } from './who-wins'

type Step = (direction: NavigationDirection, by: Person, to: NavigationDecision) => Promise<Refusal | null>

/** Where each way would have led when a plan began. Who steps so soon after it hasn't seen that yet. */
interface BeforePlan {
  readonly at: number
  readonly ways: Readonly<Record<NavigationDirection, NavigationDecision>>
}

/** The newest way on to another card: a step, or the start of the very card that the next step would have brought. */
interface GoneOn {
  readonly direction: NavigationDirection
  readonly bus: OutputBus
  readonly by: Caller
  readonly isStep: boolean
  readonly at: number
  readonly outcome: ReturnType<Step>
  readonly cards: readonly MeantCard[]
  /** As it stood then: whoever selects another card means that by his next step. */
  readonly selection: SelectionRecord
}

/**
 * Two people who go to the next card at the same moment mean the same card, however each of them starts it, and so does
 * somebody whose key meets a sequence, a marker or a plan. One phone never steps twice so soon: two have done it.
 */
export function stepTogether(core: PlayerCore, step: Step): NavigationOps['navigateTrack'] {
  const { env, store, library, moments, ops } = core
  const seenBy = seenSelection(core)
  const begins = planBegins(core)
  let newest: GoneOn | null = null
  let beforePlan: BeforePlan | null = null
  let commandAt = Number.NEGATIVE_INFINITY
  /** The cards of the newest command, whatever it was. */
  let meant: readonly MeantCard[] = []
  const now = () => ({ at: env.now(), selection: store.get().selection, cards: meant })
  moments.on('command', ({ kind, by, cards }) => {
    const isStart = (kind === 'start' || kind === 'group') && by !== 'sync'
    const next = isStart ? ops.navigationDecision(1) : null
    const isNext = next !== null && cards.some(({ id, bus }) => id === next.track?.id && bus === next.route)
    // A jingle that a marker lays on top leaves the show where it is.
    if (by === 'marker' && !isNext) return
    if (!begins(by)) beforePlan = null
    // It stops what plays before it starts its song.
    else if (!beforePlan || env.now() - beforePlan.at >= UNSEEN_MS) {
      const ways = { 1: ops.navigationDecision(1), [-1]: ops.navigationDecision(-1) }
      beforePlan = { at: env.now(), ways }
    }
    commandAt = env.now()
    meant = cards
    newest = isNext
      ? { ...now(), direction: 1, bus: next.route, by, isStep: false, outcome: Promise.resolve(null) }
      : null
  })

  /** What others have started is his as well, and ends what it has come on top of, as a step does. */
  function join(gone: GoneOn, by: Person): GoneOn['outcome'] {
    const { bus, cards, isStep, outcome } = gone
    moments.tell('command', { kind: 'navigate', by, cards })
    const isOnTop = gone.by === 'marker'
    const track = library.track(cards[0]?.id)
    if (isOnTop && track && isAudioTrack(track)) {
      ops.setSelection(track.id)
      ops.followSelectedPlayback([track.id], track.id)
      standAt(core, track.id, startList(core, track))
    }
    // His next press is a step of its own, also when a phone has joined meanwhile.
    newest = { ...gone, ...(by === 'operator' && { by }), selection: store.get().selection }
    if (isStep || (!isOnTop && cards.some(({ id }) => library.track(id)?.solo))) return outcome
    for (const deck of ops.readDecks()) {
      const isOther = deck.bus === bus && deck.phase !== 'silent' && !cards.some(({ id }) => id === deck.id)
      if (isOther && !deck.stop) ops.fadeAndStopDeck(deck.id)
    }
    return outcome
  }

  /** Whether who steps now wants what this has brought already. */
  function isDone(gone: GoneOn, wanted: Omit<GoneOn, 'isStep' | 'outcome' | 'cards'>) {
    const { direction, bus, by, at, selection } = wanted
    const isSame = gone.direction === direction && gone.bus === bus && gone.selection === selection
    const isOther = gone.by !== by || (by === 'phone' && gone.isStep)
    return isSame && isOther && at - gone.at < UNSEEN_MS
  }

  function decide(direction: NavigationDirection, by: Person, at: number, selection: SelectionRecord) {
    const told = beforePlan && at - beforePlan.at < UNSEEN_MS ? beforePlan.ways[direction] : null
    const forced = by === 'phone' ? 'main' : undefined
    if (told && (forced ?? told.route) === told.route) return told
    return ops.navigationDecision(direction, forced, selection)
  }

  return (direction, by = 'operator', tap) => {
    const at = tap?.at ?? env.now()
    const selection = seenBy(by, at, commandAt)
    const to = decide(direction, by, at, selection)
    const bus = to.route
    if (newest && isDone(newest, { direction, bus, by, at, selection })) return join(newest, by)
    if (tap?.isOvertaken) return Promise.resolve({})
    const outcome = step(direction, by, to)
    // What it commands itself has been told by now: whatever else comes makes the next step another one.
    newest = { ...now(), direction, bus, by, isStep: true, outcome }
    return outcome
  }
}
