import { type Observable, observable } from '#shared/observable'
import type { Scope } from '#shared/scope'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import { isPlayable } from '#shared/show/order/standby'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import { failureText } from '#shared/text/failure-text'
import { resolveTrackTimecode } from '#shared/timecode/policy'
import type { Control } from '../control/control'
import type { AudioHost } from '../env'
import type { Guard } from '../player/core/guards'
import type { Command } from '../player/core/moments'
import type { StartOutcome } from '../player/core/ops'
import type { Player } from '../player/player'
import { createLatency } from './latency'
import { NO_TIMECODE } from './no-timecode'
import { openTimecodeInput } from './receive/open-input'
import {
  createReadings,
  createReceiver,
  type Follower,
  type Readings,
  type Receiver,
  WAITING,
} from './receive/receiver'
import { SteadyArrival } from './receive/steady-arrival'

const RETRY_MS = 1000

const FOLLOWS_NO_MORE = '时间码跟随已停止：曲目不可用，或已启用循环 / 变速'
const ON_MONITOR = '此曲目已分配监听通道，请取消监听标记后用于时间码跟随。'
const INPUT_GONE = 'LTC 音频输入已断开。'
const UNFIT = '时间码跟随需要选中一首 READY 曲目，关闭循环并将速度设为 100%'

/** What a MIDI controller may go on doing: what moves no music, and the end of everything. */
const MIDI_MAY = new Set(['stop', 'volume', 'selectPrevious', 'selectNext', 'scrollList'])

/** What phones leave to the computer; they may still stop everything. */
const NOT_FOR_PHONES = new Set(['play', 'pause', 'next', 'previous', 'select', 'seek'])

const GUARD: Guard = {
  sound: () => true,
  start(_track, _phase, by) {
    if (by === 'schedule') return { message: '时间码正在跟随' }
    return by === 'sequence' ? {} : null
  },
  remote(action, from) {
    if (from === 'phone') {
      if (action === 'editTextCue') return { message: '当前状态不允许编辑文字卡，请在电脑上解锁或退出跟随' }
      return NOT_FOR_PHONES.has(action) ? { message: '时间码跟随中，请在电脑上停止跟随后操作' } : null
    }
    return MIDI_MAY.has(action) ? null : { message: '时间码跟随中，请先停止跟随再手动控制' }
  },
  lead: () => ({ message: '请先停止 LTC / MTC 时间码跟随，再开启多机同步。' }),
}

/** One card goes along with the timecode that comes in. */
export interface Chase extends Readings {
  readonly state: Observable<'off' | 'arming' | 'armed'>
  /** The card that was selected when it was armed. */
  readonly trackId: Observable<string | null>
  arm(): Promise<void>
  disarm(stopsCard?: boolean): void
}

interface Options {
  readonly audio: AudioHost
  readonly control: Control
  /** Whether timecode goes out, or is about to. */
  readonly isSending: () => boolean
}

export function createChase(player: Player, { audio, control, isSending }: Options): Chase {
  const { env, store, library, guards, moments, derived, ops } = player
  const state = observable<'off' | 'arming' | 'armed'>('off')
  const trackId = observable<string | null>(null)
  const readings = createReadings()
  const config = () => control.settings.get().value
  let running: Scope | null = null

  const isOnMonitor = (track: AudioTrack) =>
    ops.desiredOutputBus(track) === 'monitor' ||
    (track.monitorOutput === true && !store.get().monitorSettingsReady)
  const isFit = (track: AudioTrack) =>
    isPlayable(track) && !ops.scheduledTrack(track).loop && (track.playbackRate ?? 1) === 1

  /** True when the card can't follow, and the operator was told. */
  function refuse(track: AudioTrack): boolean {
    const refusal = guards.start(track, 'request', 'timecode')
    if (refusal) {
      if (refusal.message) ops.notify(refusal.message)
    } else if (isOnMonitor(track)) ops.notify(ON_MONITOR, 'error')
    else if (!isFit(track)) ops.notify(UNFIT, 'error')
    else return false
    return true
  }

  function target(): AudioTrack | null {
    const { selected } = derived.readSelection()
    return selected && isAudioTrack(selected) ? selected : null
  }

  function stopCard(id: string, mode: 'rewind' | 'pause'): void {
    if (ops.deckOutputBus(id) !== 'main') return
    const deck = ops.readDecks().find((one) => one.id === id)
    // One that rests is left alone.
    if (ops.readPlaybackSession(id) || (deck && deck.phase !== 'silent')) {
      ops.stopSelectedDecks([id], mode, 0, 'timecode')
    }
  }

  function disarm(stopsCard = true): void {
    const leaving = running
    if (!leaving) return
    running = null
    leaving.dispose()
    const id = trackId.get()
    state.set('off')
    trackId.set(null)
    readings.signal.set('未跟随')
    readings.label.set(NO_TIMECODE)
    readings.rate.set(null)
    readings.level.set(0)
    if (id && stopsCard) stopCard(id, 'rewind')
  }

  /** Whoever takes over by hand gets the card as the command leaves it. */
  function hear(command: Command): void {
    const { by, kind, cards } = command
    const id = trackId.get()
    if (by !== 'operator' && by !== 'phone') return
    const isChased = cards.some((card) => card.id === id)
    if (kind === 'stop all') disarm(command.fade === 0)
    else if (cards.some(({ bus }) => bus === 'main')) {
      const takesOver = kind === 'start' || kind === 'group' || kind === 'navigate'
      // A start of the card itself puts it to its place.
      disarm(takesOver && !isChased)
    } else if (isChased) disarm(false)
  }

  function followerOf(id: string, scope: Scope): Follower {
    /** What a card's sound still has before it is made good, as far as it is known. */
    const latency = createLatency(player)
    const arrival = new SteadyArrival()
    let told = { seconds: 0, running: false, at: 0 }
    let notBefore = 0
    const clock = {
      get running() {
        return told.running && !scope.ended
      },
      seconds: () => told.seconds + (told.running ? latency() + (env.now() - told.at) / 1000 : 0),
      started(outcome: StartOutcome) {
        // Why it was refused was told once; each frame would tell it again.
        if (outcome === 'withdrawn' && clock.running) notBefore = env.now() + RETRY_MS
        if (outcome === 'broken' && !scope.ended) disarm(false)
      },
    }
    return {
      length() {
        const track = library.track(id)
        return track && isAudioTrack(track) ? cueEnd(track) - cueStart(track) : 0
      },
      follow(seconds, isRunning, at) {
        if (!isRunning) arrival.reset()
        told = { seconds, running: isRunning, at: isRunning ? arrival.of(seconds, at) : at }
        const track = library.track(id)
        if (!track || !isAudioTrack(track) || !isFit(track)) {
          disarm()
          ops.notify(FOLLOWS_NO_MORE, 'error')
        } else if (isOnMonitor(track)) {
          disarm(false)
          ops.notify(ON_MONITOR, 'error')
        } else if (!isRunning || env.now() >= notBefore) {
          notBefore = 0
          ops.followClock(id, clock)
        }
      },
      stop(mode) {
        told = { ...told, running: false }
        arrival.reset()
        notBefore = 0
        stopCard(id, mode)
      },
    }
  }

  function refusal(track: AudioTrack | null): string | undefined {
    const { timecodeEnabled, direction, offset, fps } = config()
    if (!timecodeEnabled) return '请先开启时间码总开关。'
    if (direction !== 'receive') return '请先切换到时间码接收模式。'
    if (!track) return '请先选择用于时间码跟随的曲目。'
    const { enabled, error } = resolveTrackTimecode(track.timecode, offset, fps)
    return error ?? (enabled ? undefined : '此曲目设为不参与时间码，不能启用跟随。')
  }

  async function arm(): Promise<void> {
    if (!control.settings.get().loaded || running || isSending()) return
    const track = target()
    const message = refusal(track)
    control.tellError(message ?? '')
    if (message || !track || refuse(track)) return

    const scope = player.scope.child()
    running = scope
    state.set('arming')
    let receiver: Receiver | null = null
    // An input can take seconds to open, and nothing may start after a stop.
    scope.add(
      moments.on('command', ({ kind }) => {
        if (kind === 'stop all' && state.get() === 'arming') disarm(false)
      }),
    )
    try {
      await openTimecodeInput({
        ...{ player, audio, control, readings, scope },
        receiver: () => receiver,
        ended() {
          receiver?.unplug(INPUT_GONE)
          disarm(false)
          ops.notify(INPUT_GONE, 'error')
          control.tellError(INPUT_GONE)
        },
      })
      if (scope.ended) return
      const now = target()
      if (now?.id !== track.id || JSON.stringify(now.timecode) !== JSON.stringify(track.timecode)) {
        throw new Error('启用期间所选曲目或时间码设置已变更，请重新启用跟随。')
      }
      if (refuse(now)) return disarm(false)
    } catch (error) {
      if (scope.ended) return
      disarm(false)
      control.tellError(`时间码输入失败：${failureText(error)}`)
      return
    }
    scope.add(guards.add(GUARD))
    scope.add(moments.on('command', hear))
    scope.add(
      moments.on('ended', ({ id }) => {
        // The card was to be the last one.
        if (id === track.id && store.get().stopAfterPlayingIds.includes(id)) disarm(false)
      }),
    )
    trackId.set(track.id)
    readings.signal.set(WAITING)
    receiver = createReceiver({
      ...{ env, scope, readings, config, tellError: control.tellError },
      policy: track.timecode,
      follower: followerOf(track.id, scope),
    })
    state.set('armed')
  }

  player.scope.add(
    control.settings.subscribe(() => {
      if (!config().timecodeEnabled || config().direction !== 'receive') disarm()
    }),
  )

  return { ...readings, state, trackId, arm, disarm }
}
