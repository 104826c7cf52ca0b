import type { PitchCopyOptions } from '#shared/effects/audio-jobs'
import { isRecord } from '#shared/values'
import { audioError } from '../jobs/errors'

const RATE = 48_000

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

/**
 * Plays the sound faster or slower by the pitch's ratio, and takes the change of speed back. That leaves a few
 * samples too many or too few, so the length is set: the card's points have to fit the copy.
 */
export function pitchFilter(semitones: number, seconds: number): string {
  const resample = `aresample=${RATE}`
  if (semitones === 0) return resample
  const ratio = 2 ** (semitones / 12)
  return [
    resample,
    `asetrate=${Math.round(RATE * ratio)}`,
    resample,
    `atempo=${(1 / ratio).toFixed(10)}`,
    'apad',
    `atrim=duration=${seconds.toFixed(6)}`,
  ].join(',')
}
