import type { Stop } from '#shared/scope'
import type { NavigationScope } from '#shared/show/order/navigation'
import type { TextTrack } from '#shared/show/records'
import type { OutputBus, StopMode } from '../../audio/decks/deck'
import { recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import { Entries } from './entries'
import type { SelectionRecord } from './state'

/** Who acts. A MIDI controller runs the commands of the keys, and is the operator's hand. */
export type Caller = Person | 'sequence' | 'marker' | 'timecode' | 'schedule' | 'sync'
export type Person = 'operator' | 'phone'

/** A card that is meant, with the bus on which it sounds or will sound. */
export interface MeantCard {
  readonly id: string
  readonly bus: OutputBus
}

type Act =
  | { readonly kind: 'start'; readonly restart: boolean }
  | { readonly kind: 'group' | 'navigate' | 'toggle' }
  /** In seconds of the card. */
  | { readonly kind: 'seek'; readonly position: number }
  /** `fade` in seconds; without it each card takes its own. */
  | { readonly kind: 'stop'; readonly mode: StopMode; readonly fade: number | undefined }
  | { readonly kind: 'stop all'; readonly fade: number | undefined }

/**
 * Somebody takes over what plays. Told when nothing refuses it any more and before it changes what sounds. One
 * command can lead to others: going to the next card also starts it, and stopping everything stops each card.
 */
export type Command = Act & {
  readonly by: Caller
  readonly cards: readonly MeantCard[]
}

interface Happenings {
  command: Command
  /** Somebody changes what the hall hears otherwise, such as its volume; told before it happens. */
  mix: null
  /** Somebody has chosen a card; told with what was selected before. */
  selected: { readonly by: Person; readonly before: SelectionRecord }
  /** A start takes its deck; it may still fail. `afresh` is false where a paused card goes on. */
  starting: MeantCard & { readonly afresh: boolean }
  /** A start is really heard: once for each start. `from` is the view in which the card was started. */
  sounding: MeantCard & { readonly from: NavigationScope | undefined }
  /** The card has reached its end by itself. */
  ended: MeantCard
  /** Somebody has put a playhead elsewhere, in seconds of the card; it may be silent. */
  moved: MeantCard & { readonly position: number; readonly by: Caller }
  /** A stop has put the card back to its beginning, also one that was silent. */
  stopped: MeantCard
  /** The operator opens a note or a programme sheet, as he plays music: it is shown where it can be read and written. */
  textCard: TextTrack
}

type Hearers = { readonly [Name in keyof Happenings]: Entries<(moment: Happenings[Name]) => void> }

/** What happens, told at once and in order, often in the middle of a batch: whoever hears of it never waits. */
export class Moments {
  readonly #hearers: Hearers = {
    command: new Entries(),
    mix: new Entries(),
    selected: new Entries(),
    starting: new Entries(),
    sounding: new Entries(),
    ended: new Entries(),
    moved: new Entries(),
    stopped: new Entries(),
    textCard: new Entries(),
  }

  on<Name extends keyof Happenings>(name: Name, hear: (moment: Happenings[Name]) => void): Stop {
    return this.#hearers[name].add(hear)
  }

  tell<Name extends keyof Happenings>(name: Name, moment: Happenings[Name]): void {
    for (const hear of this.#hearers[name]) {
      try {
        hear(moment)
      } catch (error) {
        const errorName = error instanceof Error ? error.name : 'Error'
        recordPlaybackDiagnostic('moment.listener-failed', { source: name, errorName }, true)
      }
    }
  }
}
