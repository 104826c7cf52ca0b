import { Scope } from '#shared/scope'
import { CUE_END_TOLERANCE } from '#shared/show/cue-range'
import {
  MarkerLinkGate,
  type MarkerLinkResult,
  type MarkerLinkSample,
  type MarkerLinkTrigger,
} from '#shared/show/markers/marker-link-gate'
import type { WaveformMarkerLink } from '#shared/show/records'
import type { PageEnv } from '../env'
import { MarkerTimer, SAME_POSITION } from './marker-timer'

/** What the watcher reads and hears of a deck's media element. */
export type MarkerMedia = Pick<
  HTMLMediaElement,
  'paused' | 'ended' | 'seeking' | 'playbackRate' | 'readyState' | 'addEventListener' | 'removeEventListener'
>

export interface MarkerLinkState {
  /** The card's links as the deck plays them. */
  readonly links: readonly WaveformMarkerLink[] | undefined
  /** Effective in and out point, seconds of the file. */
  readonly cueIn: number
  readonly cueOut: number
  /** Playback is requested, and no start is pending or waiting for data. */
  readonly enabled: boolean
  /** The card may start nothing: gone, replaced, following another computer, fading out or stopping. */
  readonly blocked: boolean
}

export interface MarkerTriggerContext {
  /** The loop cycle in which the marker was passed. */
  readonly cycle: number
  /** False as soon as the trigger is no longer wanted; ask again after every wait. */
  readonly isCurrent: () => boolean
}

export interface MarkerLinkOptions {
  /** Where the card is, in seconds of its file. */
  readonly position: () => number
  /** Grows with each turn of a loop that nobody announces. */
  readonly pass: () => number
  readonly getState: () => MarkerLinkState | null | undefined
  readonly onTrigger: (link: WaveformMarkerLink, context: MarkerTriggerContext) => unknown
  readonly onError?: (error: unknown) => void
  readonly timer: PageEnv['timer']
}

export interface MarkerLinkPlayback {
  /** True when the next start is a fresh pass. */
  needsBegin(): boolean
  /** A fresh pass: after the start position is set, before the media plays. */
  begin(position: number): void
  /** A paused pass goes on from here: before the media plays. */
  resume(position: number): void
  /** Immediately before an explicit change of the position. */
  beforeSeek(): void
  /** At the end of a loop's pass, before rewinding. */
  loop(): void
  /** At a natural end, before the play request is cleared. */
  finish(): void
  /** Before a pause or a fade to pause. */
  pause(): void
  /** A stop by the operator, a replacement or a failure. */
  cancel(): void
  /** After anything in the state changed. */
  refresh(): void
  /** Another element plays the card from now on. */
  follow(media: MarkerMedia): void
  dispose(): void
}

const HAVE_FUTURE_DATA = 3
const NO_LINKS: readonly WaveformMarkerLink[] = []

/** What the owner or the element has begun to do with the position, until the next step has seen it. */
type Intent = 'begin' | 'seek' | 'loop' | null

/**
 * Fires a deck's marker links when its sound passes them, also in a hidden window: it listens to the media
 * element and keeps one timer, aimed at the next marker.
 */
export function attachMarkerLinkPlayback(media: MarkerMedia, options: MarkerLinkOptions): MarkerLinkPlayback {
  return new MarkerWatcher(media, options)
}

class MarkerWatcher implements MarkerLinkPlayback {
  #media: MarkerMedia
  readonly #options: MarkerLinkOptions
  readonly #gate = new MarkerLinkGate()
  readonly #timer: MarkerTimer
  #listeners = new Scope()
  #disposed = false

  /** The pass ended naturally. */
  #finished = false
  /** The pass was stopped. */
  #canceled = false
  #buffering = false
  #seeking = false

  #session = 0
  #seekEpoch = 0
  #cycle = 0
  /** Grows whenever triggers that were handed out must no longer start anything. */
  #revision = 0

  /** A fresh start, or a loop wrap, that the next step has to take into account. */
  #pendingStart: number | null = null
  #pendingLoop = false
  /** The next step goes on from its position without firing what lies before it. */
  #rebase = true
  /** The same, within the running pass: what was passed while blocked stays silent. */
  #quietResume = false
  /** Where a paused pass has gone on; else a quiet resume counts from the step that finds it. */
  #resumedAt: number | null = null
  #lastPosition: number | null = null
  /** The pass in which it was then. */
  #pass = 0
  #intent: Intent = null
  /** The links and cue range that were looked at last, and whether there is a link within it. */
  #seen: { links: unknown; cueIn: number; cueOut: number; any: boolean } | null = null

  constructor(media: MarkerMedia, options: MarkerLinkOptions) {
    this.#media = media
    this.#options = options
    this.#timer = new MarkerTimer(options.timer, options.position)
    this.follow(media)
  }

  follow(media: MarkerMedia): void {
    this.#listeners.dispose()
    this.#listeners = new Scope()
    this.#media = media
    const handlers = {
      playing: () => this.#onPlaying(),
      pause: () => this.#onPause(),
      seeking: () => this.#onSeeking(),
      seeked: () => this.#onSeeked(),
      waiting: () => this.#onWaiting(),
      ratechange: () => {
        this.#timer.clear()
        this.#step()
      },
      timeupdate: () => this.#step(),
      ended: () => this.#onEnded(),
    }
    for (const [event, handler] of Object.entries(handlers)) {
      media.addEventListener(event, handler)
      this.#listeners.add(() => media.removeEventListener(event, handler))
    }
  }

  needsBegin(): boolean {
    return this.#canceled || this.#finished
  }

  begin(position: number): void {
    if (this.#disposed) return
    this.#gate.reset()
    this.#session += 1
    this.#seekEpoch = 0
    this.#cycle = 0
    this.#revision += 1
    this.#canceled = false
    this.#finished = false
    this.#buffering = false
    this.#seeking = this.#media.seeking
    this.#rebase = false
    this.#quietResume = false
    this.#lastPosition = null
    // A cue range that was changed before this pass is no seek within it.
    this.#seen = null
    this.#plan('begin')
    this.#pendingStart = Number.isFinite(position) ? position : this.#options.position()
    this.#pass = this.#options.pass()
    this.#wakeSoon()
  }

  resume(position: number): void {
    if (this.#isOver) return
    this.#timer.clear()
    this.#plan('begin')
    this.#rebase = false
    this.#quietResume = true
    this.#resumedAt = position
    this.#pass = this.#options.pass()
  }

  beforeSeek(): void {
    if (this.#disposed) return
    this.#jump()
    this.#intent = 'seek'
    this.#seeking = true
    this.#wakeSoon()
  }

  loop(): void {
    if (this.#isOver) return
    this.#timer.clear()
    const state = this.#read()
    if (!state || state.blocked || !this.#hasLinks(state)) return
    if (state.enabled) this.#reachOutPoint(state)
    this.#cycle += 1
    this.#plan('loop')
    this.#pendingLoop = true
    this.#seeking = true
    this.#wakeSoon()
  }

  finish(): void {
    if (this.#isOver) return
    this.#timer.clear()
    const state = this.#read()
    if (state?.enabled && !state.blocked && this.#hasLinks(state)) this.#reachOutPoint(state)
    this.#finished = true
    this.#plan(null)
  }

  pause(): void {
    if (this.#disposed) return
    this.#timer.clear()
    this.#revision += 1
  }

  cancel(): void {
    if (this.#disposed) return
    this.#block()
    this.#canceled = true
    this.#gate.reset()
  }

  refresh(): void {
    this.#step()
  }

  dispose(): void {
    this.#revision += 1
    this.#timer.clear()
    this.#gate.reset()
    this.#listeners.dispose()
    this.#disposed = true
  }

  get #isOver(): boolean {
    return this.#disposed || this.#canceled || this.#finished
  }

  #onPlaying(): void {
    this.#buffering = false
    this.#seeking = this.#media.seeking
    this.#step()
  }

  #onPause(): void {
    if (!this.#media.paused) return
    this.#timer.clear()
    if (!this.#finished && !this.#media.ended) this.#revision += 1
  }

  #onSeeking(): void {
    if (this.#isOver) return
    this.#timer.clear()
    this.#seeking = true
    if (this.#intent !== null || this.#pendingStart !== null || this.#pendingLoop) return
    this.#jump()
    this.#intent = 'seek'
  }

  #onSeeked(): void {
    this.#seeking = false
    if (this.#intent === 'seek') {
      this.#rebase = true
      this.#intent = null
    }
    this.#step()
  }

  #onWaiting(): void {
    const { paused, ended, readyState } = this.#media
    if (paused || ended || readyState >= HAVE_FUTURE_DATA) return
    this.#buffering = true
    this.#timer.clear()
  }

  #onEnded(): void {
    if (!this.#media.ended || this.#pendingLoop || this.#intent === 'loop' || this.#isOver) return
    const state = this.#read()
    if (!state || state.blocked || !this.#hasLinks(state)) return
    if (state.enabled) this.#reachOutPoint(state)
    this.#finished = true
    this.#timer.clear()
  }

  /** What the next step has to do first; drops what was planned before. */
  #plan(intent: Intent): void {
    this.#intent = intent
    this.#resumedAt = null
    this.#pendingStart = null
    this.#pendingLoop = false
  }

  /** The position changes by more than playing on: nothing in between may fire. */
  #jump(): void {
    this.#timer.clear()
    this.#seekEpoch += 1
    this.#revision += 1
    this.#rebase = true
    this.#quietResume = false
    this.#plan(null)
  }

  /** Withdraws what was handed out; markers passed until the block ends stay silent. */
  #block(): void {
    this.#timer.clear()
    this.#revision += 1
    this.#quietResume = true
    this.#plan(null)
    this.#lastPosition = null
  }

  #read(): MarkerLinkState | null {
    try {
      const state = this.#options.getState()
      if (!state) return null
      const { cueIn, cueOut } = state
      return Number.isFinite(cueIn) && cueIn >= 0 && Number.isFinite(cueOut) && cueOut > cueIn ? state : null
    } catch (error) {
      this.#report(error)
      return null
    }
  }

  /** Whether a link lies within the cue range. A range that changed during the pass counts as a seek. */
  #hasLinks({ links, cueIn, cueOut }: MarkerLinkState): boolean {
    const seen = this.#seen
    const sameRange = seen?.cueIn === cueIn && seen.cueOut === cueOut
    if (seen && sameRange && seen.links === links) return seen.any
    const isWithin = ({ time, targetId }: WaveformMarkerLink) =>
      time >= cueIn && time <= cueOut && typeof targetId === 'string' && targetId !== ''
    const any = links?.some(isWithin) ?? false
    this.#seen = { links, cueIn, cueOut, any }
    this.#timer.clear()
    if (seen && !sameRange) this.#jump()
    return any
  }

  #sample({ cueIn, cueOut }: MarkerLinkState, position: number, playing = true): MarkerLinkSample {
    return {
      playSession: this.#session,
      seekEpoch: this.#seekEpoch,
      cycle: this.#cycle,
      position,
      playing,
      cueIn,
      cueOut,
    }
  }

  /** Steps once the owner has finished what it is doing with the element. */
  #wakeSoon(): void {
    this.#timer.clear()
    const state = this.#read()
    if (!state || !this.#hasLinks(state) || !this.#mayRun(state)) return
    this.#timer.soon(() => {
      this.#seeking = this.#media.seeking
      if (!this.#seeking) this.#step()
    })
  }

  #mayRun(state: MarkerLinkState): boolean {
    return state.enabled && !state.blocked && !this.#media.paused && !this.#media.seeking
  }

  #step(): void {
    if (this.#isOver) {
      this.#timer.clear()
      return
    }
    const state = this.#read()
    if (!state || state.blocked) {
      this.#block()
      return
    }
    const position = this.#options.position()
    if (!this.#hasLinks(state)) {
      this.#timer.clear()
      this.#lastPosition = position
      this.#rebase = true
      this.#quietResume = false
      this.#plan(null)
      return
    }
    if (this.#media.readyState >= HAVE_FUTURE_DATA) this.#buffering = false
    if (!this.#mayRun(state) || this.#media.ended || this.#seeking || this.#buffering) {
      this.#timer.clear()
      return
    }
    if (!Number.isFinite(position)) {
      this.#timer.clear()
      this.#rebase = true
      return
    }
    const revision = this.#revision
    const result = this.#advance(state, position)
    if (result) {
      this.#lastPosition = position
      this.#dispatch(result.triggers)
    }
    // What was started may have stopped or moved this very deck.
    const after = this.#read()
    if (!result || this.#isOver || revision !== this.#revision || !after || !this.#mayRun(after)) {
      this.#timer.clear()
      return
    }
    this.#schedule(result.nextTime, position)
  }

  /** Leads the gate to the position; nothing when the start itself was withdrawn by what it fired. */
  #advance(state: MarkerLinkState, position: number): MarkerLinkResult | null {
    const links = state.links ?? NO_LINKS
    const start = this.#pendingStart
    if (start !== null) {
      this.#rebase = false
      this.#plan(null)
      const revision = this.#revision
      this.#dispatch(this.#gate.begin(this.#sample(state, start), links, 'start').triggers)
      const now = this.#read()
      if (this.#isOver || revision !== this.#revision || !now || now.blocked) return null
      if (this.#media.paused || this.#media.seeking) return null
    } else if (this.#pendingLoop) {
      this.#rebase = false
      this.#plan(null)
    } else if (this.#quietResume) {
      const from = this.#resumedAt ?? position
      if (this.#resumedAt === null) this.#pass = this.#options.pass()
      this.#quietResume = false
      this.#rebase = false
      this.#plan(null)
      this.#gate.advance(this.#sample(state, from, false), links)
    } else if (this.#rebase) {
      this.#rebase = false
      this.#intent = null
      this.#pass = this.#options.pass()
      return this.#gate.begin(this.#sample(state, position), links, 'resume')
    } else if (
      this.#options.pass() === this.#pass &&
      this.#lastPosition !== null &&
      position < this.#lastPosition - SAME_POSITION
    ) {
      this.#seekEpoch += 1
      this.#timer.clear()
    }
    this.#countTurns(state, links)
    return this.#gate.advance(this.#sample(state, position), links)
  }

  /** The gate fires what is left of one pass and begins the next; a busy page may have slept through more. */
  #countTurns(state: MarkerLinkState, links: readonly WaveformMarkerLink[]): void {
    const pass = this.#options.pass()
    if (pass > this.#pass + 1) {
      this.#cycle += 1
      this.#dispatch(this.#gate.advance(this.#sample(state, state.cueOut), links).triggers)
    }
    if (pass > this.#pass) this.#cycle += 1
    this.#pass = pass
  }

  #schedule(nextTime: number | null, position: number): void {
    if (nextTime === null) {
      this.#timer.clear()
      return
    }
    const { playbackRate } = this.#media
    const rate = Number.isFinite(playbackRate) && playbackRate > 0 ? playbackRate : 1
    this.#timer.aimAt(nextTime, position, rate, () => this.#step())
  }

  /** At the end of a cycle: fires what lies between the last step and the out point. */
  #reachOutPoint(state: MarkerLinkState): void {
    if (this.#pendingStart !== null || this.#rebase || this.#intent === 'seek') return
    const turned = this.#options.pass() > this.#pass
    const reached = turned || this.#options.position() >= state.cueOut - CUE_END_TOLERANCE
    if (this.#lastPosition === null || !reached) return
    this.#lastPosition = state.cueOut
    this.#dispatch(this.#gate.advance(this.#sample(state, state.cueOut), state.links ?? NO_LINKS).triggers)
  }

  #dispatch(triggers: readonly MarkerLinkTrigger[]): void {
    const revision = this.#revision
    const isWanted = () => !this.#disposed && !this.#canceled && revision === this.#revision
    for (const { time, targetId, cycle } of triggers) {
      const isLinked = () => {
        const state = this.#read()
        if (!state || state.blocked) return false
        return state.links?.some((link) => link.time === time && link.targetId === targetId) ?? false
      }
      const isCurrent = () => isWanted() && isLinked()
      if (isCurrent()) void this.#trigger({ time, targetId }, { cycle, isCurrent })
    }
  }

  async #trigger(link: WaveformMarkerLink, context: MarkerTriggerContext): Promise<void> {
    try {
      await this.#options.onTrigger(link, context)
    } catch (error) {
      this.#report(error)
    }
  }

  #report(error: unknown): void {
    try {
      this.#options.onError?.(error)
    } catch {
      // A reporter that fails must not stop the markers.
    }
  }
}
