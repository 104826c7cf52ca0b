import type { Scope } from '#shared/scope'
import { decodeLtcFrame } from '#shared/timecode/ltc'
import { MtcDecoder } from '#shared/timecode/mtc'
import type { TimecodeRate } from '#shared/timecode/rates'
import type { LtcInputReport } from '#shared/timecode/worklets'
import type { Control } from '../../control/control'
import type { AudioHost } from '../../env'
import type { Player } from '../../player/player'
import { openLtcInput } from './ltc-input'
import type { Readings, Receiver } from './receiver'

/** Their frames are equally long: only the way of counting tells them apart. */
const TWINS: Partial<Record<TimecodeRate, TimecodeRate>> = { 29.97: 30, 30: 29.97 }

interface Options {
  readonly player: Player
  readonly audio: AudioHost
  readonly control: Control
  readonly readings: Readings
  /** With it the input closes. */
  readonly scope: Scope
  /** None yet while the input opens. */
  readonly receiver: () => Receiver | null
  /** An audio input has gone, and doesn't come back by itself. */
  readonly ended: () => void
}

/** Opens the input that the operator has chosen, and hands on what comes in. */
export async function openTimecodeInput(options: Options): Promise<void> {
  const { player, control, scope } = options
  const { source } = control.settings.get().value
  if (source === 'mtc') return openMtc(options)
  await openLtc(options)
  // Names of inputs are told only to who has heard one.
  if (!scope.ended) void player.outputs.refresh()
}

async function openMtc({ control, scope, receiver }: Options): Promise<void> {
  await control.connect()
  if (!control.chosen.get()) throw new Error('未找到所选 MIDI 输入，请连接设备并刷新。')
  const decoder = new MtcDecoder()
  scope.add(
    control.chosen.subscribe(() => {
      decoder.reset()
      if (!control.chosen.get()) receiver()?.unplug('MIDI 设备已断开')
    }),
  )
  scope.add(
    control.hearFirst(({ bytes, at }) => {
      const frame = decoder.push(bytes)
      if (frame) receiver()?.hear(frame, at)
      return frame !== null
    }),
  )
}

function openLtc({ player, audio, control, readings, scope, receiver, ended }: Options): Promise<void> {
  const config = () => control.settings.get().value
  const tellRate = (rate: number) => readings.signal.set(`LTC 帧率不匹配：输入约 ${rate.toFixed(2)} fps`)
  const hear = (report: LtcInputReport, at: number) => {
    const listening = receiver()
    if (!listening) return
    if ('rateMismatch' in report) return tellRate(report.detectedFps)
    const { fps } = config()
    const frame = decodeLtcFrame(report.bits, fps)
    if (!frame) {
      const twin = TWINS[fps]
      if (twin && decodeLtcFrame(report.bits, twin)) tellRate(twin)
      return
    }
    readings.level.set(report.peak)
    listening.hear(frame, at)
  }
  return openLtcInput({ audio, env: player.env, config: config(), scope, hear, ended })
}
