import { observable } from '#shared/observable'
import { Scope, type Stop } from '#shared/scope'
import { clamp } from '#shared/values'
import { canChangeSink, changeSink, sinkIdOf } from '../audio/outputs/change-sink'
import { type EngineHost, openOutputContext } from '../audio/outputs/open-context'
import { ceilingCurve, previewGainLimit } from './gain'

export type PreviewState = 'idle' | 'pending' | 'playing' | 'paused' | 'ended'

/** Fast enough for the hand, slow enough not to click. */
const GAIN_SECONDS = 0.012
const LEAST_WAIT_MS = 12

const EVENTS = [
  'playing',
  'canplay',
  'waiting',
  'seeking',
  'seeked',
  'pause',
  'ended',
  'timeupdate',
  'error',
] as const

interface Graph {
  context: AudioContext
  gain: GainNode
}

/**
 * Plays the chosen range of a take on a device of its own, beside the show's sound. No device is opened before the
 * first play, and none is held while nothing plays.
 */
export class RecordingPreviewTransport {
  readonly state = observable<PreviewState>('idle')
  readonly #scope = new Scope()
  #range = { start: 0, end: 0 }
  /** Where it stands while nothing plays. */
  #held = 0
  #gainDb = 0
  #peakGain = 0
  #sinkId = 'default'
  /** Each stop, seek and play has one; a start that still waits for its device looks whether it is the newest. */
  #generation = 0
  #mediaStarted = false
  #graph: Graph | null = null
  #endTimer: Stop = () => {}

  constructor(
    private readonly media: HTMLAudioElement,
    private readonly options: EngineHost & {
      /** True when the position jumped. */
      changed: (jumped: boolean) => void
      /** True when the output itself is gone. */
      failed: (closed: boolean) => void
    },
  ) {
    for (const event of EVENTS) {
      const hear = () => this.#follow(event)
      media.addEventListener(event, hear)
      this.#scope.add(() => media.removeEventListener(event, hear))
    }
  }

  get active(): boolean {
    const state = this.state.get()
    return state === 'pending' || state === 'playing'
  }

  get position(): number {
    const { currentTime } = this.media
    if (!this.active || !Number.isFinite(currentTime)) return this.#held
    return clamp(currentTime, this.#range.start, this.#range.end)
  }

  setRange(start: number, end: number): void {
    if (!Number.isFinite(start) || !Number.isFinite(end) || start < 0 || end <= start) return
    if (start === this.#range.start && end === this.#range.end) return
    this.#range = { start, end }
    this.#hold('idle', start)
  }

  setOutput(sinkId: string, peak: number): void {
    const wanted = sinkId || 'default'
    if (wanted !== this.#sinkId) this.pause()
    this.#sinkId = wanted
    this.#peakGain = previewGainLimit(peak)
    this.setGain(this.#gainDb)
  }

  setGain(db: number): void {
    if (!Number.isFinite(db)) return
    this.#gainDb = Math.min(db, this.#peakGain)
    if (!this.#graph) return
    const { context, gain } = this.#graph
    const level = 10 ** (this.#gainDb / 20)
    gain.gain.cancelScheduledValues(context.currentTime)
    if (this.#mediaStarted) gain.gain.setTargetAtTime(level, context.currentTime, GAIN_SECONDS)
    else gain.gain.setValueAtTime(level, context.currentTime)
  }

  seek(seconds: number): void {
    const { start, end } = this.#range
    if (this.#scope.ended || !Number.isFinite(seconds) || end <= start) return
    const target = clamp(seconds, start, end)
    if (target === end) {
      this.#hold('ended', end)
      return
    }
    this.#held = target
    if (this.active) {
      try {
        this.media.currentTime = target
      } catch {
        this.#fail(target)
        return
      }
      if (this.media.seeking) this.state.set('pending')
      this.#watchEnd()
    } else {
      this.state.set('paused')
    }
    this.options.changed(true)
  }

  toggle(): void {
    const { start, end } = this.#range
    if (this.#scope.ended || end <= start) return
    if (this.active) {
      this.pause()
      return
    }
    const resumes = this.state.get() === 'paused' && this.#held < end
    this.#held = resumes ? this.#held : start
    this.#generation += 1
    this.#mediaStarted = false
    this.state.set('pending')
    void this.#play(this.#generation)
  }

  pause(): void {
    if (this.active) this.#hold('paused', this.position)
  }

  dispose(): void {
    this.#generation += 1
    this.#endTimer()
    this.#scope.dispose()
    this.media.pause()
  }

  async #play(generation: number): Promise<void> {
    const superseded = () => generation !== this.#generation || this.#scope.ended
    try {
      this.#graph ??= this.#open()
      const { context } = this.#graph
      this.setGain(this.#gainDb)
      this.media.currentTime = this.#held
      this.options.changed(false)
      if (canChangeSink(context)) await changeSink(context, this.#sinkId, this.options.env.timer)
      else if (sinkIdOf(this.#sinkId) !== '') throw new Error('预听输出设备不可用')
      if (superseded()) return
      await context.resume()
      if (superseded()) return
      this.#mediaStarted = true
      await this.media.play()
    } catch {
      if (!superseded()) this.#fail(this.#held)
    }
  }

  #open(): Graph {
    const context = openOutputContext(this.options, 'interactive')
    try {
      const source = context.createMediaElementSource(this.media)
      const gain = context.createGain()
      const limiter = context.createWaveShaper()
      limiter.curve = ceilingCurve()
      source.connect(gain).connect(limiter).connect(context.destination)
      const closed = () => {
        if (context.state !== 'closed') return
        this.pause()
        this.options.failed(true)
      }
      context.addEventListener('statechange', closed)
      this.#scope.add(() => {
        context.removeEventListener('statechange', closed)
        for (const node of [source, gain, limiter]) node.disconnect()
        if (context.state !== 'closed') void context.close()
      })
      return { context, gain }
    } catch (error) {
      void context.close()
      throw error
    }
  }

  #fail(position: number): void {
    this.#hold('paused', position)
    this.options.failed(false)
  }

  #hold(state: PreviewState, position: number): void {
    const { active } = this
    this.#generation += 1
    this.#endTimer()
    this.#mediaStarted = false
    this.#held = position
    this.state.set(state)
    this.media.pause()
    const context = this.#graph?.context
    if (active && context && context.state !== 'closed') void context.suspend()
    this.options.changed(true)
  }

  #watchEnd(): void {
    this.#endTimer()
    if (this.state.get() !== 'playing') return
    const left = this.#range.end - this.position
    if (left <= 0) {
      this.#hold('ended', this.#range.end)
      return
    }
    const wait = Math.max(LEAST_WAIT_MS, (left * 1_000) / this.media.playbackRate)
    this.#endTimer = this.options.env.timer(wait, () => this.#watchEnd())
  }

  #follow(event: (typeof EVENTS)[number]): void {
    const { media } = this
    // Until the request has reached the element, its events are those of the last play.
    if (!this.active || !this.#mediaStarted) return
    if (event === 'error') {
      this.#fail(this.position)
      return
    }
    if (media.ended || this.position >= this.#range.end) {
      this.#hold('ended', this.#range.end)
      return
    }
    if (event === 'pause') {
      if (media.paused) this.pause()
      return
    }
    const pending = this.state.get() === 'pending'
    if (event === 'waiting' || event === 'seeking') {
      this.state.set('pending')
      this.#endTimer()
    } else if (event !== 'timeupdate' || pending) {
      const ready = event === 'playing' || media.readyState >= media.HAVE_FUTURE_DATA
      if (!media.paused && !media.seeking && ready) {
        this.state.set('playing')
        this.#watchEnd()
      }
    }
    this.options.changed(false)
  }
}
