import type { LoudnessMeasurement } from '#shared/effects/audio-jobs'
import { audioError } from '../jobs/errors'

/** Measures by EBU R128; a mono file counts as it sounds, from both sides. */
export const measuring = (chain: string): string =>
  `${chain},ebur128=peak=true:dualmono=true:framelog=verbose`

/** What the measurement gives when its gates leave nothing over: silence, or less than 400 ms of sound. */
const NOTHING_LUFS = -69.9

const VALUES = {
  integrated: /Integrated loudness:\s+I:\s+([\d+.\-inf]+)\s+LUFS/i,
  truePeak: /True peak:\s+Peak:\s+([\d+.\-inf]+)\s+dBFS/i,
  range: /Loudness range:\s+LRA:\s+([\d+.\-inf]+)\s+LU/i,
}

/** Reads the summary with which the measurement ends. */
export function parseLoudness(report: string): LoudnessMeasurement {
  const at = report.lastIndexOf('Summary:')
  const summary = at < 0 ? '' : report.slice(at)
  const value = (pattern: RegExp) => {
    const text = pattern.exec(summary)?.[1]
    const number = Number(text)
    return text === undefined ? undefined : Number.isFinite(number) ? number : null
  }
  const integrated = value(VALUES.integrated)
  const truePeakDb = value(VALUES.truePeak)
  if (integrated === undefined || truePeakDb === undefined) throw audioError('响度分析未返回完整结果')
  const measured = integrated !== null && integrated > NOTHING_LUFS && truePeakDb !== null
  return {
    integratedLufs: measured ? integrated : null,
    truePeakDb,
    loudnessRange: value(VALUES.range) ?? null,
  }
}
