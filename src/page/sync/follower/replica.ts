import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { runLoops, type SyncRun, type SyncStateFrame, syncPosition } from '#shared/sync/frames'
import { originalOf, type SyncScope, syncPlaces } from '#shared/sync/scope'
import { playbackSettingsKey } from '../../audio/decks/gain'
import type { FollowerCard, FollowerDecks } from '../../player/following/decks'

/** Seconds by which a card may lie beside the host's. */
const PAUSED_TOLERANCE = 0.025
const DRIFT_LIMIT = 0.18
/** Milliseconds for which a card has to lie beside the host's in every frame: a late one says only that somebody is busy. */
const FIRST_PATIENCE = 500
/** Each move is heard as a gap. Where one doesn't help, the next has to wait so many times as long. */
const PATIENCE_GROWTH = 4

/** A start or a stop of the host that this computer has acted on: it outlives the show record it was seen in. */
export interface SyncTransportRecord {
  readonly id: string
  readonly original: string
  readonly serial: number
}

interface Drift {
  since: number | null
  patience: number
}

export interface ReplicaOptions {
  readonly decks: FollowerDecks
  /** Milliseconds that only grow. */
  now(): number
  failed(message: string): void
}

const settingsKey = (card: Track) => `${card.src}|${playbackSettingsKey(card)}`

/** Makes the cards of this computer play as the frames say. A frame that says nothing new changes nothing. */
export class SyncReplica {
  readonly #options: ReplicaOptions
  #scope: SyncScope
  #desired = new Map<number, SyncRun>()
  /** When they were so. */
  #at = 0
  /** Of each card, the start or stop of the host that was acted on last. */
  readonly #serials = new Map<number, number>()
  /** Stops of the host that this computer has joined. */
  readonly #fades = new Set<number>()
  /** How far each card has stood beside the host's since it was started there, or moved. */
  readonly #drifts = new Map<number, Drift>()
  /** How often the host's operator has moved the playhead; unknown before the first frame. */
  #revision: number | null = null
  #primary: number | null = null
  /** Whatever was started before the last release gives up. */
  #epoch = 0

  constructor(scope: SyncScope, options: ReplicaOptions) {
    this.#scope = scope
    this.#options = options
  }

  transportState(): SyncTransportRecord[] {
    return [...this.#serials].flatMap(([place, serial]) => {
      const card = this.#scope.tracks[place]
      return card ? [{ id: card.id, original: originalOf(card), serial }] : []
    })
  }

  /** What plays already is no new start. */
  adoptTransportState(records: readonly SyncTransportRecord[]): void {
    const places = syncPlaces(this.#scope)
    for (const { id, original, serial } of records) {
      const place = places.get(id)
      if (place !== undefined && originalOf(this.#scope.tracks[place]!) === original) {
        this.#serials.set(place, serial)
      }
    }
  }

  /** The same music with other settings. A start that began with the old ones begins again. */
  updateScope(scope: SyncScope): void {
    if (scope === this.#scope) return
    const { decks } = this.#options
    for (const [place, card] of scope.tracks.entries()) {
      const before = this.#scope.tracks[place]
      if (before === card || !before || !decks.get(card.id)?.pending) continue
      if (!decks.ready(card.id) || settingsKey(before) !== settingsKey(card)) decks.cancelPending(card.id)
    }
    this.#scope = scope
  }

  release(): void {
    this.#epoch += 1
    for (const { id } of this.#active()) this.#options.decks.cancelPending(id)
    this.#desired.clear()
    this.#serials.clear()
    this.#fades.clear()
    this.#revision = null
  }

  /** `ageMs`: how old the frame is by now. */
  apply({ runs, meta, seekRevision }: SyncStateFrame, ageMs: number): void {
    this.#desired = new Map(runs.map((run) => [run.index, run]))
    if (meta) this.#primary = meta.primary
    const seeks = this.#revision !== null && this.#revision !== seekRevision
    this.#revision = seekRevision
    this.#restOthers()
    this.#at = this.#options.now() - ageMs
    for (const run of runs) this.#follow(run, seeks && run.index === this.#primary)
  }

  #active(): { place: number; id: string }[] {
    const places = syncPlaces(this.#scope)
    return this.#options.decks.active().flatMap((id) => {
      const place = places.get(id)
      return place === undefined ? [] : [{ place, id }]
    })
  }

  /** What the host no longer plays. */
  #restOthers(): void {
    const { decks } = this.#options
    const allStopped = this.#desired.size === 0 && this.#primary === null
    for (const { place, id } of this.#active()) {
      if (this.#desired.has(place)) continue
      const state = decks.get(id)!
      const card = this.#scope.tracks[place]!
      // Its last moment belongs to this computer.
      if (state.playing && !card.loop && cueEnd(card) - state.position <= DRIFT_LIMIT) continue
      if (state.pending) decks.cancelPending(id)
      else if (state.playing || allStopped) decks.rest(id, allStopped)
      this.#serials.delete(place)
      this.#fades.delete(place)
    }
  }

  /** Where the host is in the card by now, or in so many milliseconds, as its newest frame says. */
  #positionOf(run: SyncRun, card: Track, ahead = 0): number {
    const newest = this.#desired.get(run.index) ?? run
    const position = newest.position + (ahead / 1000) * newest.rate
    return syncPosition({ ...newest, position }, card, this.#age)
  }

  get #age(): number {
    return this.#options.now() - this.#at
  }

  #follow(run: SyncRun, seeks: boolean): void {
    const { decks } = this.#options
    const { index: place, serial, stop } = run
    const card = this.#scope.tracks[place]!
    const { id } = card
    const position = () => this.#positionOf(run, card)
    const state = decks.get(id)
    const isFresh = !this.#isJoined(card, run, state) && this.#serials.get(place) !== serial
    if (isFresh) this.#fades.delete(place)
    if (isFresh || seeks) this.#drifts.delete(place)

    if (!run.playing) {
      this.#hold(id, run, state)
    } else if (stop) {
      this.#fadeOut(id, run, this.#age / 1000, state)
    } else {
      this.#fades.delete(place)
      if (!decks.ready(id)) {
        decks.cancelPending(id)
        const isHere = state?.playing && !isFresh
        if (isHere && this.#isAstray(card, run, state, position(), seeks)) decks.seek(id, position())
        // Not seen yet: it starts when it can.
        return
      }
      const isIdle = !state?.playing && !state?.pending
      if (isFresh || isIdle || (seeks && state.pending)) {
        // A card that was ahead of the host has ended: its last moment isn't heard twice.
        if (!isFresh && this.#isEnding(run, card, position())) return
        this.#start(card, run)
      } else if (state.playing && this.#isAstray(card, run, state, position(), seeks)) {
        this.#start(card, run)
      }
    }
    this.#serials.set(place, serial)
  }

  /**
   * It has sounded here beside the host's since before this computer followed, as after a cable was out: a new start would
   * only be heard as a gap.
   */
  #isJoined(card: Track, run: SyncRun, state: FollowerCard | undefined): boolean {
    if (this.#serials.has(run.index) || !run.playing || run.stop) return false
    if (!state?.playing || state.stops || state.unsettled) return false
    return this.#distance(card, run, state.position, this.#positionOf(run, card)) <= DRIFT_LIMIT
  }

  #isEnding(run: SyncRun, card: Track, position: number): boolean {
    return !runLoops(run, card) && cueEnd(card) - position <= DRIFT_LIMIT
  }

  #hold(id: string, { position }: SyncRun, state: FollowerCard | undefined): void {
    const isThere = state && Math.abs(state.position - position) <= PAUSED_TOLERANCE
    if (isThere && state.held && !state.playing && !state.pending) return
    this.#options.decks.hold(id, position)
  }

  #fadeOut(
    id: string,
    { index, stop, position }: SyncRun,
    late: number,
    state: FollowerCard | undefined,
  ): void {
    const { decks } = this.#options
    const { mode, remaining } = stop!
    if (this.#fades.has(index)) return
    this.#fades.add(index)
    if (state?.playing && !state.pending && remaining > late) decks.fade(id, mode, remaining - late)
    else if (!state?.playing && !state?.pending) return
    else if (mode === 'pause') decks.hold(id, position)
    else decks.rest(id, true)
  }

  #start(card: Track, run: SyncRun): void {
    const { decks, failed } = this.#options
    const epoch = this.#epoch
    decks.cancelPending(card.id)
    decks.start(card.id, {
      // A start may take longer than a frame says anything about.
      position: (ahead) => this.#positionOf(run, card, ahead),
      fadeInUntil: run.fadeInUntil ?? cueStart(card) + card.fadeIn,
      wanted: () => {
        const now = this.#desired.get(run.index)
        return this.#epoch === epoch && now?.serial === run.serial && now.playing
      },
      failed,
    })
  }

  /** The card has to move: the host has moved it, or the two have drifted apart. */
  #isAstray(card: Track, run: SyncRun, state: FollowerCard, position: number, seeks: boolean): boolean {
    if (!seeks && (state.unsettled || this.#isEnding(run, card, state.position))) return false
    const distance = this.#distance(card, run, state.position, position)
    return seeks ? distance > PAUSED_TOLERANCE : this.#hasDrifted(run.index, distance > DRIFT_LIMIT)
  }

  #distance(card: Track, run: SyncRun, here: number, there: number): number {
    const length = cueEnd(card) - cueStart(card)
    const apart = Math.abs(here - there)
    // One of the two has begun the next pass.
    return runLoops(run, card) ? Math.min(apart, Math.abs(length - apart)) : apart
  }

  #hasDrifted(place: number, isBeside: boolean): boolean {
    const drift = this.#drifts.get(place) ?? { since: null, patience: FIRST_PATIENCE }
    this.#drifts.set(place, drift)
    const now = this.#options.now()
    drift.since = isBeside ? (drift.since ?? now) : null
    if (drift.since === null || now - drift.since < drift.patience) return false
    drift.since = null
    drift.patience *= PATIENCE_GROWTH
    return true
  }
}
