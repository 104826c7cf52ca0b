import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import { validWaveformDetail, WAVEFORM_OVERVIEW_VALUES } from '#shared/media/waveform-detail'
import { abortable, isCanceled, throwIfAborted } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { errorCode } from '../../storage/files'
import { sameFile } from '../file-identity'
import { type AudioVerification, type StoredMedia, VERIFICATION_VERSION } from '../store/records'

export const missingMedia = () => audioError('素材文件未连接，请重新导入', 'missing_media')

export async function mediaStat(path: string, signal?: AbortSignal): Promise<Stats> {
  throwIfAborted(signal)
  let status: Stats
  try {
    status = await abortable(stat(path), signal)
  } catch (error) {
    if (isCanceled(error)) throw error
    if (['ENOENT', 'ENOTDIR'].includes(errorCode(error) ?? '')) throw missingMedia()
    throw audioError('暂时无法读取素材，请稍后重试', 'preparation_unavailable', error)
  }
  if (!status.isFile()) throw missingMedia()
  return status
}

/** Whether a duration and an overview can be shown and relied on. */
export function isValidResult(value: { duration: unknown; waveform: unknown }): boolean {
  const { duration, waveform } = value
  return (
    typeof duration === 'number' &&
    Number.isFinite(duration) &&
    duration > 0 &&
    Array.isArray(waveform) &&
    waveform.length === WAVEFORM_OVERVIEW_VALUES &&
    waveform.every((peak) => typeof peak === 'number' && peak >= 0 && peak <= 1)
  )
}

/** The record of a check as far as it still holds for the file. */
export function currentRecord(media: StoredMedia, status: Stats): AudioVerification | null {
  const record = media.verification
  const holds = record?.version === VERIFICATION_VERSION && sameFile(record, status) && isValidResult(record)
  return holds ? record : null
}

/** What an unchanged, checked file looks like; null without reading any sound. */
export async function readCachedWaveform(media: StoredMedia) {
  if (!isAbsolute(media.path)) return null
  const status = await stat(media.path).catch(() => null)
  const record = status && currentRecord(media, status)
  if (!record) return null
  const { waveform, detail } = record
  return { waveform, ...(validWaveformDetail(detail) ? { detail } : {}) }
}
