import type { ProControlConfig } from '#shared/control/config'
import { observable } from '#shared/observable'
import type { Scope } from '#shared/scope'
import type { TrackTimecodePolicy } from '#shared/show/records'
import { formatTimecode, type TimecodeFrame } from '#shared/timecode/frames'
import { resolveTrackTimecode } from '#shared/timecode/policy'
import type { TimecodeRate } from '#shared/timecode/rates'
import type { PageEnv } from '../../env'
import { NO_TIMECODE } from '../no-timecode'
import { TimecodeGate } from './gate'

const LOOK_MS = 100
/** Readouts are worth as much as an eye can follow. */
const READOUT_MS = 80
/** Timecode that stands still is none. */
const SAME_PLACE_SECONDS = 0.0001

export const WAITING = '等待时间码信号'
const LOST = {
  stop: '时间码丢失 / 停止 · 播放已停止',
  pause: '时间码丢失 / 停止 · 播放已暂停',
  continue: '时间码丢失 / 停止 · 保持播放',
} as const
/** Silence that would look like a chase: mostly the two ends have different start timecodes. */
const PAST_END = '时间码已过曲目终点 · 请核对起始时间码'
const STOPS = { stop: 'rewind', pause: 'pause', continue: null } as const

/** The card that goes along. */
export interface Follower {
  /** Seconds from its IN point to its OUT point. */
  length(): number
  /** `seconds` since the IN point, at the moment `at` of the page's clock. */
  follow(seconds: number, running: boolean, at: number): void
  stop(mode: 'rewind' | 'pause'): void
}

/** What is known of the timecode that comes in. */
export function createReadings() {
  return {
    /** In words, as a source text. */
    signal: observable('未跟随'),
    label: observable(NO_TIMECODE),
    rate: observable<TimecodeRate | null>(null),
    /** Of an LTC signal, 1 at full scale; 0 without one. */
    level: observable(0),
  }
}

export type Readings = ReturnType<typeof createReadings>

interface Options {
  readonly env: Pick<PageEnv, 'now' | 'timer'>
  readonly scope: Scope
  readonly readings: Readings
  readonly policy: TrackTimecodePolicy | undefined
  readonly config: () => ProControlConfig
  readonly follower: Follower
  readonly tellError: (text: string) => void
}

/** Lets a card follow the frames that come in, from the moment when it is armed until its scope ends. */
export function createReceiver(options: Options) {
  const { env, scope, readings, policy, config, follower, tellError } = options
  const gate = new TimecodeGate()
  let lost = false
  let lastPosition: number | null = null
  let shownAt = Number.NEGATIVE_INFINITY
  /** Looks without progress. A page that was held up has not looked, and what came in meanwhile is still to be heard. */
  let idleLooks = 0

  function lose(signal: string, mode: 'rewind' | 'pause' | null = 'rewind'): void {
    if (!lost && mode) follower.stop(mode)
    lost = true
    gate.reset()
    readings.level.set(0)
    readings.signal.set(signal)
  }

  let stopTimer = () => {}
  const look = () => {
    stopTimer = env.timer(LOOK_MS, look)
    idleLooks += 1
    const { lossMs, lossBehavior } = config()
    if (lost || idleLooks * LOOK_MS <= lossMs) return
    // Armed before the show, it waits: nothing was lost.
    const isFirst = lastPosition === null
    lose(isFirst ? WAITING : LOST[lossBehavior], STOPS[lossBehavior])
  }
  stopTimer = env.timer(LOOK_MS, look)
  scope.add(() => stopTimer())

  function show(frame: TimecodeFrame): void {
    const now = env.now()
    if (frame.running && now - shownAt < READOUT_MS) return
    shownAt = now
    readings.label.set(formatTimecode(frame))
    readings.rate.set(frame.fps)
  }

  return {
    /** `at`: when the frame was complete, on the page's clock. */
    hear(frame: TimecodeFrame, at: number): void {
      if (frame.reverse) {
        lose('反向时间码：已停止跟随')
        return
      }
      const { offset, latencyMs } = config()
      const start = resolveTrackTimecode(policy, offset, frame.fps)
      if (!start.enabled) {
        lose('起始时间码与输入帧率不匹配')
        tellError('起始时间码与输入帧率不匹配，请停止跟随后重新设置。')
        return
      }
      const isElsewhere =
        lastPosition === null || Math.abs(frame.position - lastPosition) > SAME_PLACE_SECONDS
      if (!gate.accept(frame)) {
        if (isElsewhere) readings.signal.set('正在识别连续时间码…')
        return
      }
      if (isElsewhere) {
        idleLooks = 0
        lastPosition = frame.position
        lost = false
      }
      show(frame)
      if (lost) return
      const seconds = frame.position - start.offset + latencyMs / 1000
      if (seconds < 0) readings.signal.set('等待起始时间码')
      else if (seconds >= follower.length()) readings.signal.set(PAST_END)
      else readings.signal.set(frame.running ? '已锁定 · 正在跟随' : '定位消息 · 等待运行时间码')
      follower.follow(seconds, frame.running, at)
    },
    /** The input is gone. Music goes on, pauses or stops as the operator has chosen for a lost signal. */
    unplug: (signal: string) => lose(signal, STOPS[config().lossBehavior]),
  }
}

export type Receiver = ReturnType<typeof createReceiver>
