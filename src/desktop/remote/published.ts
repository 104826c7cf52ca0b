import { cleanMonitor } from '#shared/remote/monitor'
import type { PhoneMonitorSnapshot, RemoteState } from '#shared/remote/records'
import { cleanState } from '#shared/remote/state'
import { leftOutOf } from '#shared/remote/text-cues'
import { clamp, isRecord } from '#shared/values'
import { ProRemoteIdentifiers } from './identifiers'

const STATE_LIVES_MS = 5000
const FRAME_LIVES_MS = 3000
const DAY_MS = 86_400_000

/** How old something is, by its own word; a clock that runs ahead makes it new. */
export const ageOf = (sampledAt: number, now: number): number => clamp(now - sampledAt, 0, DAY_MS)

/** The last that the page told of the player: its state, and the picture for stage displays. */
export class Published {
  readonly identifiers = new ProRemoteIdentifiers()
  readonly #now: () => number
  #state = cleanState({ tracks: [] })
  /** 0: nothing yet. */
  #stateAt = 0
  #frame: { readonly picture: PhoneMonitorSnapshot; readonly at: number; readonly age: number } | null = null

  constructor(now: () => number) {
    this.#now = now
  }

  get state(): RemoteState {
    return this.#state
  }

  get hasState(): boolean {
    return this.#stateAt > 0
  }

  /** Commands are judged by it only then. */
  get isFresh(): boolean {
    const age = this.#now() - this.#stateAt
    // A clock that was set back must not keep an old state alive.
    return age >= 0 && age < STATE_LIVES_MS
  }

  get stateAge(): number {
    return this.#state.sampledAt > 0 ? ageOf(this.#state.sampledAt, this.#now()) : 0
  }

  get picture(): PhoneMonitorSnapshot | null {
    return this.#frame?.picture ?? null
  }

  get pictureAge(): number {
    return this.#frame ? this.#frame.age + Math.max(0, this.#now() - this.#frame.at) : 0
  }

  get isPictureFresh(): boolean {
    return this.#frame !== null && this.pictureAge < FRAME_LIVES_MS
  }

  /**
   * Takes a state. What the page leaves out is as it was: lists and texts only within the same show. A page whose
   * lists never arrived is refused, and sends them next time.
   */
  takeState(value: unknown): void {
    const before = this.#state
    const isSameShow = isRecord(value) && value.projectId === this.identifiers.projectId
    const held = this.#stateAt > 0 && isSameShow ? before : undefined
    if (!isRecord(value) || !(Array.isArray(value.tracks) || (value.tracks === undefined && held))) {
      throw new Error('远程播放器状态无效')
    }
    const next = cleanState(this.identifiers.state(value), held)
    const sameCues = value.textCues === undefined && held
    const leftOut = sameCues ? sameCues.leftOut : leftOutOf(value.textCues, next.textCues)
    this.#state = {
      ...next,
      ...(sameCues && { textCues: sameCues.textCues }),
      ...(leftOut && { leftOut }),
      ...(!('stageAssistant' in value) && before.stageAssistant && { stageAssistant: before.stageAssistant }),
      lyrics: keptLyrics(next, before, next.playingTrackId === before.playingTrackId),
    }
    this.#stateAt = this.#now()
  }

  takeFrame(value: unknown): void {
    if (!isRecord(value)) throw new Error('监控状态无效')
    const next = cleanMonitor(this.identifiers.monitor(value))
    const before = this.picture
    const at = this.#now()
    const picture = { ...next, lyrics: keptLyrics(next, before, next.trackId === before?.trackId) }
    this.#frame = { picture, at, age: ageOf(next.sampledAt, at) }
  }

  dropFrame(): void {
    this.#frame = null
  }
}

type WithLyrics = Pick<RemoteState, 'lyricsEnabled' | 'lyrics'>

function keptLyrics(next: WithLyrics, before: WithLyrics | null, isSameCard: boolean) {
  if (!next.lyricsEnabled) return null
  if (next.lyrics !== undefined) return next.lyrics
  return (isSameCard && before?.lyrics) || null
}
