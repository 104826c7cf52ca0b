import { readMonitorNotice } from '../stage/notice'
import { isRecord } from '../values'
import { idOf, listOf, momentOf, numberOf, textOf } from './fields'
import type { PhoneMonitorSnapshot, Stereo } from './records'
import { cleanLyrics } from './state'

const DAYS_10 = 864_000
const MAX_PEAKS = 384
const MAX_BANDS = 96
const MAX_LABEL = 32

/** A frame of the stage display as phones may see it; refuses only what is no record. */
export function cleanMonitor(value: unknown): PhoneMonitorSnapshot {
  if (!isRecord(value)) throw new Error('监控状态无效')
  const seconds = (field: unknown) => numberOf(field, 0, DAYS_10)
  return {
    ...cleanLyrics(value),
    trackId: idOf(value.trackId),
    title: textOf(value.title),
    originalTitle: textOf(value.originalTitle),
    projectName: textOf(value.projectName),
    nextTitle: textOf(value.nextTitle),
    outputName: textOf(value.outputName),
    timecode: textOf(value.timecode, MAX_LABEL),
    format: textOf(value.format, MAX_LABEL),
    isPlaying: value.isPlaying === true,
    timecodeActive: value.timecodeActive === true,
    position: seconds(value.position),
    duration: seconds(value.duration),
    inPoint: seconds(value.inPoint),
    outPoint: seconds(value.outPoint),
    rate: numberOf(value.rate, 0.5, 2, 1),
    pitch: numberOf(value.pitch, -48, 48),
    preservePitch: value.preservePitch !== false,
    theme: value.theme === 'light' ? 'light' : 'dark',
    locale: value.locale === 'en' ? 'en' : 'zh',
    spectrumEnabled: value.spectrumEnabled === true,
    spectrumAvailable: value.spectrumAvailable === true,
    metersAvailable: value.metersAvailable === true,
    notice: readMonitorNotice(value.notice, 0),
    waveform: listOf(value.waveform, MAX_PEAKS).map((peak) => numberOf(peak, 0, 1)),
    spectrum: listOf(value.spectrum, MAX_BANDS).map((level) => numberOf(level, -96, 0, -96)),
    meterDb: stereoOf(value.meterDb, -60, 6),
    meterHoldDb: stereoOf(value.meterHoldDb, -60, 6),
    overloadRemainingMs: stereoOf(value.overloadRemainingMs, 0, 10_000),
    sampledAt: momentOf(value.sampledAt),
  }
}

/** Two values, whatever came; a missing one lies at the bottom. */
function stereoOf(value: unknown, low: number, high: number): Stereo {
  const [left, right] = listOf(value, 2)
  return [numberOf(left, low, high, low), numberOf(right, low, high, low)]
}
