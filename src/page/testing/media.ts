import type { Stop } from '#shared/scope'
import type { ManualClock } from './clock'

const HAVE_NOTHING = 0
const HAVE_CURRENT_DATA = 2
const HAVE_ENOUGH_DATA = 4

/** What an address leads to: its length, or the code of the error that it gives. */
export type TestFile = { seconds: number } | { errorCode: number }

type Handler = ((event: Event) => void) | null

/**
 * A media element on the test's clock. Like a real one it reports everything in later tasks: when an
 * event arrives, the element may be doing something else already.
 */
export class TestMedia extends EventTarget {
  onplaying: Handler = null
  onpause: Handler = null
  ontimeupdate: Handler = null
  onended: Handler = null
  onerror: Handler = null
  onstalled: Handler = null
  oncanplay: Handler = null
  onwaiting: Handler = null
  onseeked: Handler = null
  onseeking: Handler = null

  preload = 'auto'
  preservesPitch = true
  volume = 1
  muted = false
  srcObject: unknown = null
  sinkId = ''
  setSinkId?: (id: string) => Promise<void>
  paused = true
  ended = false
  seeking = false
  readyState = HAVE_NOTHING
  duration = Number.NaN
  error: { code: number; message: string } | null = null
  /** Real milliseconds from asking for a position until the decoder is there. */
  seekMs = 5
  /** Real milliseconds from the address to playable data. */
  loadMs = 5
  /** Refuses the next plays, as a browser does. */
  refusePlay: Error | null = null

  readonly #clock: ManualClock
  readonly #find: (url: string) => TestFile
  #time: () => number
  #src = ''
  #rate = 1
  #position = 0
  /** When the position was last written down, on the clock of its output; none while it stands. */
  #since: number | null = null
  #plays: { resolve: () => void; reject: (error: Error) => void }[] = []
  #stopEnd: Stop = () => {}
  #stopTicks: Stop = () => {}
  #stopLoad: Stop = () => {}
  #seek = 0

  constructor(clock: ManualClock, find: (url: string) => TestFile) {
    super()
    this.#clock = clock
    this.#find = find
    this.#time = () => clock.now() / 1000
  }

  /** From now on the element plays only while this output runs. */
  routeInto(context: { readonly currentTime: number }): void {
    this.#keepPosition()
    this.#time = () => context.currentTime
    this.#update()
  }

  get src(): string {
    return this.#src
  }

  set src(url: string) {
    this.#src = url
    this.load()
  }

  removeAttribute(name: string): void {
    if (name === 'src') this.#src = ''
  }

  load(): void {
    this.#stopLoad()
    this.#rejectPlays('AbortError')
    this.#since = null
    this.#position = 0
    this.readyState = HAVE_NOTHING
    this.duration = Number.NaN
    this.error = null
    this.ended = false
    this.seeking = false
    this.#update()
    if (!this.#src) {
      this.paused = true
      return
    }
    this.#stopLoad = this.#clock.timer(this.loadMs, () => {
      const file = this.#find(this.#src)
      if ('errorCode' in file) {
        this.fail(file.errorCode)
        return
      }
      this.duration = file.seconds
      this.readyState = HAVE_ENOUGH_DATA
      this.#position = Math.min(this.#position, file.seconds)
      this.#tell('loadedmetadata')
      this.#tell('canplay')
      this.#update()
    })
  }

  get currentTime(): number {
    if (this.#since === null) return this.#position
    const at = this.#position + (this.#time() - this.#since) * this.#rate
    return Math.min(at, this.duration)
  }

  set currentTime(seconds: number) {
    if (!Number.isFinite(seconds)) throw new TypeError('not a finite position')
    this.#since = null
    this.#position = Math.max(0, Number.isNaN(this.duration) ? seconds : Math.min(seconds, this.duration))
    this.ended = false
    if (this.readyState === HAVE_NOTHING) return
    this.seeking = true
    this.#tell('seeking')
    const seek = ++this.#seek
    this.#clock.timer(this.seekMs, () => {
      if (seek !== this.#seek || !this.seeking) return
      this.seeking = false
      this.#update()
      this.#tell('seeked')
      if (!this.paused) this.#tell('playing')
    })
    this.#update()
  }

  get playbackRate(): number {
    return this.#rate
  }

  set playbackRate(rate: number) {
    if (rate === this.#rate) return
    this.#keepPosition()
    this.#rate = rate
    this.#tell('ratechange')
    this.#update()
  }

  /** Sound comes out, as far as the element is concerned. */
  get sounds(): boolean {
    return this.#since !== null && !this.muted
  }

  play(): Promise<void> {
    if (this.refusePlay) return Promise.reject(this.refusePlay)
    if (this.error) return Promise.reject(new DOMException('no source', 'NotSupportedError'))
    if (this.ended) this.currentTime = 0
    const wasPaused = this.paused
    this.paused = false
    if (wasPaused) this.#tell('play')
    return new Promise((resolve, reject) => {
      this.#plays.push({ resolve, reject })
      this.#update()
      if (this.#since !== null && !wasPaused) this.#began()
    })
  }

  pause(): void {
    if (this.paused) return
    this.#keepPosition()
    this.paused = true
    this.#since = null
    this.#rejectPlays('AbortError')
    this.#tell('timeupdate')
    this.#tell('pause')
    this.#update()
  }

  /** The decoder runs dry, or has data again. */
  stall(dry: boolean): void {
    this.#keepPosition()
    this.readyState = dry ? HAVE_CURRENT_DATA : HAVE_ENOUGH_DATA
    if (dry) this.#since = null
    this.#tell(dry ? 'waiting' : 'canplay')
    this.#update()
  }

  /** The decoder gives up: 3 is a decoding error, 4 an unusable source. */
  fail(code: number): void {
    this.#keepPosition()
    this.#since = null
    this.error = { code, message: 'the file cannot be played' }
    this.#tell('error')
    this.#rejectPlays('NotSupportedError')
    this.#update()
  }

  #rejectPlays(name: string): void {
    const plays = this.#plays.splice(0)
    if (plays.length === 0) return
    this.#clock.timer(0, () => {
      for (const play of plays) play.reject(new DOMException(name, name))
    })
  }

  #tell(name: string): void {
    this.#clock.timer(0, () => {
      const event = new Event(name)
      const handler = (this as unknown as Record<string, unknown>)[`on${name}`]
      if (typeof handler === 'function') handler.call(this, event)
      this.dispatchEvent(event)
    })
  }

  #keepPosition(): void {
    if (this.#since === null) return
    this.#position = this.currentTime
    this.#since = this.#time()
  }

  #began(): void {
    const plays = this.#plays.splice(0)
    this.#tell('playing')
    this.#clock.timer(0, () => {
      for (const play of plays) play.resolve()
    })
  }

  /** Starts or stops the element's time, and finds out when the file ends. */
  #update(): void {
    const stream = this.srcObject !== null
    const ready = this.readyState === HAVE_ENOUGH_DATA && !this.seeking && !this.ended && !this.error
    const moves = !this.paused && (ready || stream)
    if (moves && this.#since === null) {
      this.#since = this.#time()
      this.#began()
      this.#tick()
    }
    if (!moves) {
      this.#since = null
      this.#stopTicks()
    }
    this.#stopEnd()
    if (moves && !stream) this.#waitForEnd()
  }

  #tick(): void {
    this.#stopTicks()
    this.#stopTicks = this.#clock.timer(250, () => {
      this.#tell('timeupdate')
      this.#tick()
    })
  }

  #waitForEnd(): void {
    const left = (this.duration - this.currentTime) / this.#rate
    if (left > 1e-6) {
      this.#stopEnd = this.#clock.timer(Math.max(1, left * 1000), () => this.#waitForEnd())
      return
    }
    this.#position = this.duration
    this.#since = null
    this.ended = true
    this.paused = true
    this.#stopTicks()
    this.#tell('timeupdate')
    this.#tell('pause')
    this.#tell('ended')
  }
}
