import type { PitchCopyOptions } from '#shared/effects/audio-jobs'
import { isRecord } from '#shared/values'
import { audioError } from '../jobs/errors'

/** Of all copies. */
export const PITCH_RATE = 48_000

/** What a copy is made by; all of it is part of the copy's key. */
export interface CopySettings {
  normalize: false
  targetLufs: number
  pitchSemitones: number
}

export function processingOptions(options: unknown = {}): CopySettings {
  if (!isRecord(options)) throw audioError('无效的音频处理参数')
  const { normalize, pitchSemitones, targetLufs } = options as Record<keyof PitchCopyOptions, unknown>
  if (normalize === true) {
    throw audioError('统一响度现已改为全库安全线性增益，请使用统一响度设置；不再生成动态压缩副本')
  }
  const pitch = pitchSemitones ?? 0
  if (typeof pitch !== 'number' || !Number.isInteger(pitch) || Math.abs(pitch) > 12) {
    throw audioError('变调范围为 -12 到 +12 半音')
  }
  const target = targetLufs ?? -18
  if (typeof target !== 'number' || !(target >= -30 && target <= -10)) {
    throw audioError('目标响度范围为 -30 到 -10 LUFS')
  }
  // Minus zero is another text than zero.
  return { normalize: false, targetLufs: target, pitchSemitones: pitch || 0 }
}

/** Frames on each side of a copy's end that are kept to make it loop. */
export const SEAM_FRAMES = PITCH_RATE / 20
/** Of the song's own beginning, so that the filters have something to end with. */
const AGAIN_SECONDS = 0.5

export const framesOf = (seconds: number) => Math.round(seconds * PITCH_RATE)

/** Plays the sound faster or slower by the pitch's ratio, and takes the change of speed back. */
function change(semitones: number): string {
  const ratio = 2 ** (semitones / 12)
  const rate = `asetrate=${Math.round(PITCH_RATE * ratio)}`
  return `${rate},aresample=${PITCH_RATE},atempo=${(1 / ratio).toFixed(10)}`
}

/** For a measurement: what a copy sounds like. */
export const pitchFilter = (semitones: number): string =>
  semitones === 0 ? `aresample=${PITCH_RATE}` : `aresample=${PITCH_RATE},${change(semitones)}`

/**
 * The copy as [copy], exactly as long as its song, since the card's points have to fit; and as [seam] the sound
 * around its end, behind which the song begins anew.
 */
export function pitchGraph(semitones: number, seconds: number): string {
  const frames = framesOf(seconds)
  return [
    `[0:a:0]aresample=${PITCH_RATE},asplit[song][same]`,
    `[same]atrim=duration=${AGAIN_SECONDS}[again]`,
    `[song][again]concat=n=2:v=0:a=1,${change(semitones)},asplit[whole][end]`,
    `[whole]apad,atrim=end_sample=${frames}[copy]`,
    `[end]atrim=start_sample=${Math.max(0, frames - SEAM_FRAMES)}:end_sample=${frames + SEAM_FRAMES}[seam]`,
  ].join(';')
}
