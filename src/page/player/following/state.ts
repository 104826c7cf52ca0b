import { type Observable, observable } from '#shared/observable'
import type { Scope } from '#shared/scope'
import type { PageEnv } from '../../env'

/** What a leading computer says of how everything sounds. What an older one leaves out stays this computer's affair. */
export interface HostSound {
  readonly ducked: boolean
  readonly duckingPercent: number
  readonly duckingEnabled?: boolean | undefined
  readonly loudnessEnabled?: boolean | undefined
}

/** How everything sounds now, whoever has the say. */
export interface SoundRules {
  readonly duckingEnabled: boolean
  readonly duckingPercent: number
  readonly loudnessEnabled: boolean
}

export interface HostLoop {
  /** Whether the running pass loops on the leading computer. */
  readonly loop: boolean
  /** What the card itself said when this computer was left alone: another answer is the operator's. */
  readonly own?: boolean
}

/** Who has this computer in hand: its operator, or a leading one. */
export interface Hand {
  /** What the operator's commands do; "end": they act, and the first that changes what is heard ends the following. */
  readonly commands: 'act' | 'end' | 'refused'
  /** Planned starts take place. */
  readonly ownPlans: boolean
  /** The leading computer has led here, and its stop of everything counts. */
  readonly hostStops: boolean
  /** The leading computer decides about the shows. */
  readonly hostShows: boolean
}

export const OWN_HAND: Hand = { commands: 'act', ownPlans: true, hostStops: false, hostShows: false }

/** Whether another computer leads this one, and what it says. */
export class FollowingState {
  readonly hand = observable(OWN_HAND)
  /** It starts, stops and moves everything. */
  readonly on = this.#ask(({ commands }) => commands === 'refused')
  /** From its first word to its last, also while it is silent and the operator's own commands act. */
  readonly led = this.#ask(({ hostStops }) => hostStops)
  /** Shows belong to the leading computer: also while this one only gets ready to follow. */
  readonly locked = this.#ask(({ hostShows }) => hostShows)
  readonly host = observable<HostSound | null>(null)
  readonly loops = observable<ReadonlyMap<string, HostLoop>>(new Map())
  #applying = 0

  #ask(question: (hand: Hand) => boolean): Observable<boolean> {
    return { get: () => question(this.hand.get()), subscribe: this.hand.subscribe }
  }

  get applies(): boolean {
    return this.#applying > 0
  }

  /** Nothing that the operator wants may act now. */
  get refuses(): boolean {
    return this.on.get() && !this.applies
  }

  /** Carries out what the leading computer wants. It must not wait. */
  apply<Result>(run: () => Result): Result {
    this.#applying += 1
    try {
      return run()
    } finally {
      this.#applying -= 1
    }
  }
}

const NAMES = ['duckingEnabled', 'duckingPercent', 'loudnessEnabled'] as const

/** The one place that knows whether the operator's preferences or those of the leading computer count. */
export function createSoundRules(
  { preferences }: Pick<PageEnv, 'preferences'>,
  { host }: FollowingState,
  scope: Scope,
): Observable<SoundRules> {
  const read = (): SoundRules => {
    const { duckingEnabled, duckingPercent, loudnessEnabled } = preferences.get()
    const led = host.get()
    if (!led) return { duckingEnabled, duckingPercent, loudnessEnabled }
    return {
      duckingEnabled: led.ducked || (led.duckingEnabled ?? duckingEnabled),
      duckingPercent: led.duckingPercent,
      loudnessEnabled: led.loudnessEnabled ?? loudnessEnabled,
    }
  }
  const rules = observable(read())
  const follow = () => {
    const next = read()
    if (NAMES.some((name) => next[name] !== rules.get()[name])) rules.set(next)
  }
  scope.add(preferences.onChange(follow))
  scope.add(host.subscribe(follow))
  return rules
}
