import type { ProControlConfig } from '#shared/control/config'
import { type Observable, observable } from '#shared/observable'
import type { Scope } from '#shared/scope'
import { failureText } from '#shared/text/failure-text'
import { formatTimecode, parseTimecodeOffset, timecodeFrameAt } from '#shared/timecode/frames'
import { type ResolvedTimecode, resolveTrackTimecode } from '#shared/timecode/policy'
import type { EngineHost } from '../../audio/outputs/open-context'
import type { Control } from '../../control/control'
import type { Player } from '../../player/player'
import { createLatency } from '../latency'
import { NO_TIMECODE } from '../no-timecode'
import { openLtcRoad } from './ltc-road'
import { openMidiPortRoad } from './midi-port-road'
import { isFullSpeed, type OutputPlan, TimecodeOutputClock } from './planner'
import { openProgramRoad } from './program-road'
import { readLeadingCard } from './read-transport'
import type { OutputRoad, RoadOptions } from './road'

const STEP_MS = 10
/** Readouts are worth as much as an eye can follow. */
const READOUT_MS = 90

/** Timecode that follows the leading card of the main output. */
export interface TimecodeOutput {
  readonly state: Observable<'off' | 'starting' | 'on'>
  /** In words, as a source text. */
  readonly status: Observable<string>
  /** What is sent now, or dashes. */
  readonly label: Observable<string>
  /** `routingConfirmed`: the operator knows that the LTC line leads to nothing but receivers. */
  start(routingConfirmed?: boolean): Promise<void>
  stop(): void
}

interface Options {
  readonly host: EngineHost
  readonly control: Control
  /** Whether timecode comes in, or is about to. */
  readonly isReceiving: () => boolean
}

const OFF = '输出未启用'

export function createTimecodeOutput(
  player: Player,
  { host, control, isReceiving }: Options,
): TimecodeOutput {
  const { store, env, moments } = player
  const state = observable<'off' | 'starting' | 'on'>('off')
  const status = observable(OFF)
  const label = observable(NO_TIMECODE)
  let running: Scope | null = null
  let revision = 0
  player.scope.add(
    moments.on('moved', ({ id, bus }) => {
      if (bus === 'main' && id === store.get().playingId) revision += 1
    }),
  )

  const policyOf = (config: ProControlConfig) =>
    resolveTrackTimecode(readLeadingCard(player, revision).timecode, config.outputOffset, config.fps)

  function stop(): void {
    const leaving = running
    running = null
    leaving?.dispose()
    status.set(OFF)
    label.set(NO_TIMECODE)
    state.set('off')
  }

  function refusal(config: ProControlConfig, routingConfirmed: boolean): string | undefined {
    if (!config.timecodeEnabled) return '请先开启时间码总开关。'
    if (isReceiving() || config.direction !== 'send') return '先停止时间码接收，再切换至输出模式。'
    if (parseTimecodeOffset(config.outputOffset, config.fps) === null) {
      return '请填写有效的输出起始时间码（HH:MM:SS:FF）。'
    }
    const { error } = policyOf(config)
    if (error) return error
    if (config.sendSource === 'ltc') {
      return routingConfirmed ? undefined : '请确认独立 LTC 线路和输出通道后启用。'
    }
    return config.outputMidiId ? undefined : '时间码输出未启动：请选择 MTC 输出设备。'
  }

  function openRoad(options: RoadOptions): Promise<OutputRoad> {
    if (options.config.sendSource === 'ltc') return openLtcRoad(options)
    const mtc = player.desktop?.ombrixProMtc
    return mtc ? openProgramRoad(options, mtc) : openMidiPortRoad(options)
  }

  async function start(routingConfirmed = false): Promise<void> {
    const { value: config, loaded } = control.settings.get()
    if (!loaded || running) return
    const message = refusal(config, routingConfirmed)
    control.tellError(message ?? '')
    if (message) return

    const scope = player.scope.child()
    running = scope
    state.set('starting')
    const fail = (text: string) => {
      if (scope.ended) return
      // Once it runs, nobody looks at the settings any more.
      if (state.get() === 'on') player.ops.notify(text, 'error')
      stop()
      control.tellError(text)
    }
    try {
      const policy = policyOf(config)
      const offset = policy.enabled ? policy.offset : null
      const road = await openRoad({ player, host, control, config, scope, offset, fail })
      if (!scope.ended) run(road, config, scope, fail)
    } catch (error) {
      fail(`时间码输出未启动：${failureText(error)}`)
    }
  }

  function run(road: OutputRoad, config: ProControlConfig, scope: Scope, fail: (text: string) => void): void {
    const clock = new TimecodeOutputClock()
    const latency = createLatency(player, road.latency)
    let shownAt = Number.NEGATIVE_INFINITY
    let lastPolicy = ''

    function advance(): void {
      const { timecode, ...card } = readLeadingCard(player, revision)
      const policy = resolveTrackTimecode(timecode, config.outputOffset, config.fps)
      if (policy.error) return void fail(policy.error)
      const plays = policy.enabled && card.playing
      if (plays && !isFullSpeed(card.playbackRate)) {
        return void fail('时间码输出暂支持 1× 正向播放；速度改变后已关闭输出。')
      }
      const key = `${policy.mode}:${policy.offset}`
      const isOther = key !== lastPolicy
      lastPolicy = key
      if (isOther) clock.reset()
      const now = env.now()
      const plan = clock.update({ ...card, playing: plays, outputLatencySeconds: latency() }, now)
      road.step({ ...plan, trackId: card.trackId, policy })
      if (isOther || now - shownAt > READOUT_MS) {
        shownAt = now
        show(plan, policy)
      }
    }

    function show(plan: OutputPlan, policy: ResolvedTimecode): void {
      const { fps, sendSource } = config
      const position = policy.offset + plan.position
      label.set(policy.enabled ? formatTimecode(timecodeFrameAt(position, fps)) : NO_TIMECODE)
      if (road.switching?.()) status.set('正在切换曲目时间码起点…')
      else status.set(statusOf(plan, policy, sendSource === 'ltc' ? 'LTC' : 'MTC'))
    }

    function step(): void {
      if (scope.ended) return
      try {
        advance()
      } catch (error) {
        fail(`时间码输出失败：${failureText(error)}`)
      }
    }

    let stopTimer = () => {}
    const beat = () => {
      stopTimer = env.timer(STEP_MS, beat)
      step()
    }
    scope.add(() => stopTimer())
    // What the operator does is passed on at once.
    scope.add(store.watch(({ playingId }) => playingId, step))
    scope.add(store.watch(({ transportRevision }) => transportRevision, step))
    status.set('输出已启用 · 等待主播放曲目')
    state.set('on')
    beat()
  }

  player.scope.add(
    control.settings.subscribe(() => {
      const { timecodeEnabled, direction } = control.settings.get().value
      if (running && !(timecodeEnabled && direction === 'send')) stop()
    }),
  )

  return { state, status, label, start, stop }
}

function statusOf({ running }: OutputPlan, { mode }: ResolvedTimecode, format: 'LTC' | 'MTC'): string {
  if (mode === 'off') return '当前曲目不参与时间码 · 输出待命'
  if (!running) return '输出已启用 · 暂停 / 停止时不发送运行时间码'
  return mode === 'custom' ? `${format} 输出中 · 使用曲目独立起点` : `${format} 输出中 · 跟随主播放曲目`
}
