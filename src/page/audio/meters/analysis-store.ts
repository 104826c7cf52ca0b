/*
 * Turns the sound at a pair of analysers into two shared frames, one for the spectrum and one for
 * the meters, and hands them to the subscribed views. Changes of subscription, switch or binding
 * go through #reconcile, which keeps a chain of one-shot timers running only while analysers are
 * bound and an active view needs them. A tick measures the sound, updates the frames in place and
 * calls the active subscribers synchronously. Meter falls are scaled by the time since the last
 * tick, so a slightly late tick does not change their speed.
 */
import { METER_FLOOR_DB } from '#shared/audio/meter-scale'
import type { Stop } from '#shared/scope'
import { attempt } from '../graph'
import { measureMeter } from './levels'
import {
  combineSpectrum,
  SPECTRUM_BANDS,
  SPECTRUM_FLOOR_DB,
  type SpectrumRange,
  smoothSpectrum,
  spectrumRanges,
} from './spectrum'

const SAMPLE_MS = 1000 / 30
/**
 * Decibels per second: a tick of 1/30 s lowers the displayed peak by at most about 0.87 dB.
 */
const METER_FALL_DB = 26
const HOLD_FALL_DB = 12
/**
 * Serves both the peak hold and the short clipping flag.
 */
const METER_HOLD_MS = 1500
/** How long an overload lamp stays lit after the last over. */
const MONITOR_OVERLOAD_MS = 10000

/** The meter tap: the programme as it comes into the output protection, left and right. */
export interface StereoAnalysers {
  readonly left: AnalyserNode
  readonly right: AnalyserNode
}

/** One record for all subscribers, changed in place: read it during the call, or copy it. */
export interface SpectrumFrame {
  /** dB re full scale, -96 to 0. */
  readonly db: Float32Array
  /**
   * Same index as `db`; refilled whenever the sample rate or FFT size is laid out anew.
   */
  readonly frequencies: Float32Array
  sampleRate: number
  /** The values describe live sound. */
  available: boolean
  /**
   * Grows with each sampled frame, but not when the frame is cleared.
   */
  sequence: number
}

type Stereo<T> = [left: T, right: T]

/** One record for all subscribers, changed in place: read it during the call, or copy it. */
export interface MeterFrame {
  /** Highest sample of the last window, never limited. */
  readonly levels: Stereo<number>
  readonly rms: Stereo<number>
  /** Displayed peak level: rises at once, falls slowly. */
  readonly db: Stereo<number>
  /**
   * Rises with the peak, stands for 1.5 s, then falls at 12 dB per second.
   */
  readonly holdDb: Stereo<number>
  /** A sample went over full scale within the last 1.5 s. */
  readonly clipping: Stereo<boolean>
  /** Until when the overload lamps are lit, on the analysis clock. */
  readonly overloadUntil: Stereo<number>
  available: boolean
  sequence: number
}

export interface AnalysisSubscription {
  /** A hidden view stays subscribed but costs nothing. */
  setActive(active: boolean): void
  dispose(): void
}

/**
 * The callback is the key and its active flag the value, so subscribing the same function again
 * only replaces the flag.
 */
type Subscribers<Frame> = Map<(frame: Frame) => void, boolean>

/**
 * The buffers fit the analysers' sizes and are reused by each tick instead of being allocated
 * anew.
 */
interface Binding {
  analysers: StereoAnalysers
  spectra: Stereo<Float32Array<ArrayBuffer>>
  samples: Stereo<Float32Array<ArrayBuffer>>
}

const anyActive = (subscribers: ReadonlyMap<unknown, boolean>) => [...subscribers.values()].includes(true)

/**
 * Reads the meter tap for every view of the page, and only while one of them needs it. The meters do not
 * depend on the spectrum's switch.
 */
export class OutputSpectrumStore {
  readonly #timer: (ms: number, run: () => void) => Stop
  readonly #clock: () => number
  readonly #spectrumSubscribers: Subscribers<SpectrumFrame> = new Map()
  readonly #meterSubscribers: Subscribers<MeterFrame> = new Map()
  readonly #spectrum: SpectrumFrame = {
    db: new Float32Array(SPECTRUM_BANDS).fill(SPECTRUM_FLOOR_DB),
    frequencies: new Float32Array(SPECTRUM_BANDS),
    sampleRate: 48000,
    available: false,
    sequence: 0,
  }
  readonly #meter: MeterFrame = {
    levels: [0, 0],
    rms: [0, 0],
    db: [METER_FLOOR_DB, METER_FLOOR_DB],
    holdDb: [METER_FLOOR_DB, METER_FLOOR_DB],
    clipping: [false, false],
    overloadUntil: [0, 0],
    available: false,
    sequence: 0,
  }
  /**
   * The latest combined reading, towards which the published values are smoothed.
   */
  readonly #target = new Float32Array(SPECTRUM_BANDS).fill(SPECTRUM_FLOOR_DB)
  readonly #holdUntil: Stereo<number> = [0, 0]
  readonly #clipUntil: Stereo<number> = [0, 0]
  #bound: Binding | null = null
  #ranges: SpectrumRange[] = []
  #enabled = true
  #samplesSpectrum = false
  #samplesMeters = false
  #ticks = 0
  /**
   * Clock time of the previous tick; 0 means there is none to measure from.
   */
  #lastTick = 0
  #stopTimer: Stop | null = null

  /** The timer is a one-shot one; the clock is `analysisNow` outside tests. */
  constructor(timer: (ms: number, run: () => void) => Stop, clock: () => number) {
    this.#timer = timer
    this.#clock = clock
    // Gives the frame usable frequencies before anything is bound.
    this.#layOutBands(48000, 4096)
  }

  bind(analysers: StereoAnalysers | null): void {
    // Compares the holder object, not the nodes in it: the same nodes in a new object are bound
    // afresh.
    if (analysers === (this.#bound?.analysers ?? null)) return
    if (analysers) {
      // The left analyser's sizes and context stand for both channels, so the two must be set up
      // alike.
      const { fftSize, frequencyBinCount, context } = analysers.left
      this.#bound = {
        analysers,
        spectra: [new Float32Array(frequencyBinCount), new Float32Array(frequencyBinCount)],
        samples: [new Float32Array(fftSize), new Float32Array(fftSize)],
      }
      this.#layOutBands(context.sampleRate, fftSize)
    } else {
      this.#bound = null
      this.#layOutBands(48000, 4096)
    }
    // #reconcile clears only when the demand changes, so the values of the previous binding have
    // to go here.
    this.clearSpectrum()
    this.clearMeter()
    this.#reconcile()
  }

  /** Switches the spectrum alone. */
  setEnabled(enabled: boolean): void {
    if (enabled === this.#enabled) return
    this.#enabled = enabled
    this.clearSpectrum()
    this.#reconcile()
  }

  clearSpectrum(): void {
    this.#spectrum.available = false
    this.#spectrum.db.fill(SPECTRUM_FLOOR_DB)
    this.#target.fill(SPECTRUM_FLOOR_DB)
    // An even count makes the next tick read the analysers at once.
    this.#ticks = 0
    this.#publish(this.#spectrumSubscribers, this.#spectrum)
  }

  /** The overload lamps stay lit for their full time, whatever becomes of the sound. */
  clearMeter(): void {
    const frame = this.#meter
    frame.available = false
    for (const channel of [0, 1] as const) {
      frame.levels[channel] = 0
      frame.rms[channel] = 0
      frame.db[channel] = METER_FLOOR_DB
      frame.holdDb[channel] = METER_FLOOR_DB
      frame.clipping[channel] = false
      this.#holdUntil[channel] = 0
      this.#clipUntil[channel] = 0
    }
    this.#publish(this.#meterSubscribers, frame)
  }

  subscribe(subscriber: (frame: SpectrumFrame) => void, active = true): AnalysisSubscription {
    return this.#subscription(this.#spectrumSubscribers, subscriber, this.#spectrum, active)
  }

  subscribeMeters(subscriber: (frame: MeterFrame) => void, active = true): AnalysisSubscription {
    return this.#subscription(this.#meterSubscribers, subscriber, this.#meter, active)
  }

  stats() {
    return {
      subscribers: this.#spectrumSubscribers.size,
      active: [...this.#spectrumSubscribers.values()].filter(Boolean).length,
      enabled: this.#enabled,
      spectrumSampling: this.#bound !== null && this.#samplesSpectrum,
      meterSubscribers: this.#meterSubscribers.size,
      meterActive: [...this.#meterSubscribers.values()].filter(Boolean).length,
      sampling: this.#stopTimer !== null,
      sequence: this.#spectrum.sequence,
    }
  }

  #subscription<Frame>(
    subscribers: Subscribers<Frame>,
    subscriber: (frame: Frame) => void,
    frame: Frame,
    active: boolean,
  ): AnalysisSubscription {
    subscribers.set(subscriber, active)
    this.#reconcile()
    // Even an inactive view gets the current frame once, so that it has something to draw. It
    // comes after #reconcile, which may have just cleared the frame.
    attempt(() => subscriber(frame))
    return {
      setActive: (next) => {
        // After disposal this does nothing; setting the flag would otherwise bring the subscriber
        // back.
        if (!subscribers.has(subscriber) || subscribers.get(subscriber) === next) return
        subscribers.set(subscriber, next)
        this.#reconcile()
        if (next) attempt(() => subscriber(frame))
      },
      dispose: () => {
        subscribers.delete(subscriber)
        this.#reconcile()
      },
    }
  }

  #publish<Frame>(subscribers: Subscribers<Frame>, frame: Frame): void {
    // Each call is guarded on its own, so one failing view does not keep the frame from the
    // others.
    for (const [subscriber, active] of subscribers) if (active) attempt(() => subscriber(frame))
  }

  #layOutBands(sampleRate: number, fftSize: number): void {
    this.#ranges = spectrumRanges(sampleRate, fftSize)
    this.#spectrum.sampleRate = sampleRate
    this.#ranges.forEach(({ frequency }, band) => {
      this.#spectrum.frequencies[band] = frequency
    })
  }

  /** Starts or stops sampling, as the subscribers need it. */
  #reconcile(): void {
    const spectrum = this.#enabled && anyActive(this.#spectrumSubscribers)
    const meters = anyActive(this.#meterSubscribers)
    const spectrumChanged = spectrum !== this.#samplesSpectrum
    const metersChanged = meters !== this.#samplesMeters
    this.#samplesSpectrum = spectrum
    this.#samplesMeters = meters
    // Clears on stopping as well as on starting, so that no values from before a break appear as
    // live.
    if (spectrumChanged) this.clearSpectrum()
    if (metersChanged) this.clearMeter()

    const needed = this.#bound !== null && (spectrum || meters)
    // A running timer is left alone when, say, the spectrum is switched off while the meters still
    // need it.
    if (needed === (this.#stopTimer !== null)) return
    // Otherwise the time spent stopped would count as one long step.
    this.#lastTick = 0
    this.#stopTimer?.()
    this.#stopTimer = null
    if (needed) this.#waitForTick()
  }

  #waitForTick(): void {
    this.#stopTimer = this.#timer(SAMPLE_MS, () => {
      // The next tick is armed before sampling because sampling may unbind a closed context;
      // #reconcile then finds this timer and stops it. Armed afterwards, the chain would go on
      // with nothing bound.
      this.#waitForTick()
      try {
        this.#sample()
      } catch {
        this.#clearAvailable()
      }
    })
  }

  #clearAvailable(): void {
    // The availability check lets a lasting interruption publish the cleared frame once instead of
    // on every tick.
    if (this.#spectrum.available) this.clearSpectrum()
    if (this.#meter.available) this.clearMeter()
  }

  #sample(): void {
    const bound = this.#bound
    if (!bound) return
    const now = this.#clock()
    // Seconds since the last tick, held between 0 and 0.1: 40 ms gives 0.04, while a page frozen
    // for 2 s gives 0.1, so the peak falls by 2.6 dB at most.
    const step = this.#lastTick === 0 ? 1 / 30 : Math.min(0.1, Math.max(0, (now - this.#lastTick) / 1000))
    this.#lastTick = now
    const { state } = bound.analysers.left.context
    if (state === 'closed') {
      // A closed context cannot run again, so the binding is dropped. A suspended one may, so its
      // timer keeps looking.
      this.bind(null)
    } else if (state !== 'running') {
      this.#clearAvailable()
    } else {
      if (this.#samplesSpectrum) this.#sampleSpectrum(bound, step)
      if (this.#samplesMeters) this.#sampleMeters(bound, now, step)
    }
  }

  #sampleSpectrum({ analysers, spectra }: Binding, step: number): void {
    // The analysers are read on every second tick, about 15 times a second; smoothing runs on each
    // tick to keep the movement even.
    if (this.#ticks % 2 === 0) {
      analysers.left.getFloatFrequencyData(spectra[0])
      analysers.right.getFloatFrequencyData(spectra[1])
      combineSpectrum(spectra[0], spectra[1], this.#ranges, this.#target)
    }
    this.#ticks += 1
    smoothSpectrum(this.#target, this.#spectrum.db, step)
    this.#spectrum.available = true
    this.#spectrum.sequence += 1
    this.#publish(this.#spectrumSubscribers, this.#spectrum)
  }

  #sampleMeters({ analysers, samples }: Binding, now: number, step: number): void {
    const frame = this.#meter
    for (const channel of [0, 1] as const) {
      const analyser = channel === 0 ? analysers.left : analysers.right
      analyser.getFloatTimeDomainData(samples[channel])
      const { peak, rms } = measureMeter(samples[channel])
      frame.levels[channel] = peak
      frame.rms[channel] = rms
      // A peak of 0.5 gives about -6 dB and a peak of 2 about +6, as nothing is cut off at full
      // scale.
      const level = Math.max(METER_FLOOR_DB, 20 * Math.log10(Math.max(peak, 1e-9)))
      // From -10 dB with a new level of -40 and a step of 1/30 s, the display goes to about
      // -10.87.
      frame.db[channel] = Math.max(level, frame.db[channel] - METER_FALL_DB * step)
      // Equality counts too, so a steady tone keeps renewing its hold time.
      if (level >= frame.holdDb[channel]) {
        frame.holdDb[channel] = level
        this.#holdUntil[channel] = now + METER_HOLD_MS
      } else if (now > this.#holdUntil[channel]) {
        frame.holdDb[channel] = Math.max(level, frame.holdDb[channel] - HOLD_FALL_DB * step)
      }
      // A sample at exactly full scale is not yet an over.
      if (peak > 1) {
        this.#clipUntil[channel] = now + METER_HOLD_MS
        frame.overloadUntil[channel] = now + MONITOR_OVERLOAD_MS
      }
      // Worked out anew on each tick, so the flag goes out by itself, whereas overloadUntil is
      // left for the views to compare with the clock.
      frame.clipping[channel] = now < this.#clipUntil[channel]
    }
    frame.available = true
    frame.sequence += 1
    this.#publish(this.#meterSubscribers, frame)
  }
}
