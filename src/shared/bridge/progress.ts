/*
 * Turns unknown progress and status values into one-element argument lists for page handlers, or
 * null when the value is unusable. A wrong required field rejects the whole value, while a wrong
 * optional field is merely left out. Most readers build a fresh object, so unknown properties do
 * not pass through.
 */
import { isRequestId } from '#shared/identifiers'
import type { AudioImportProgress, AudioPreparationProgress } from '#shared/media/records'
import { cutText } from '#shared/text/cut'
import { isRecord } from '#shared/values'
import type { Activity, MtcError, ShowPackageProgress } from './records'

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
/**
 * Zero passes; -1, 1.5 and integers beyond the safe range do not.
 */
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

function oneOf<T extends string>(value: unknown, names: readonly T[]): value is T {
  return names.includes(value as T)
}

/**
 * Both numbers or neither: 3 of 10 is kept, 11 of 10 gives undefined, and spreading undefined adds
 * no keys.
 */
function counts(value: Record<string, unknown>): { done: number; total: number } | undefined {
  const { done, total } = value
  return isCount(done) && isCount(total) && total >= done ? { done, total } : undefined
}

/** Only the fields that the page reads, each only when it holds what it should. */
export function readImportProgress(value: unknown): [AudioImportProgress] | null {
  if (!isRecord(value) || !oneOf(value.phase, ['discovering', 'copying'])) return null
  const { fileName, stage, startedAt, importRequestId, lastProgressAt, bytes } = value
  return [
    {
      phase: value.phase,
      ...counts(value),
      ...(typeof fileName === 'string' && { fileName: cutText(fileName, 200) }),
      ...(oneOf(stage, ['hashing', 'copying', 'extracting', 'index_write']) && { stage }),
      ...(isNumber(startedAt) && { startedAt }),
      ...(isRequestId(importRequestId) && { importRequestId }),
      ...(isNumber(lastProgressAt) && { lastProgressAt }),
      ...(isCount(bytes) && { bytes }),
    },
  ]
}

export function readShowPackageProgress(value: unknown): [ShowPackageProgress] | null {
  if (!isRecord(value) || !oneOf(value.operation, ['import', 'export'])) return null
  const { operation, phase, transferId, cancellable, playbackProtected } = value
  // Without a known phase the record is dropped, even if its operation and counts are valid.
  if (
    !oneOf(phase, ['preparing', 'packing', 'unpacking', 'checking', 'extracting', 'copying', 'finishing'])
  ) {
    return null
  }
  return [
    {
      operation,
      phase,
      ...counts(value),
      ...(isRequestId(transferId) && { transferId }),
      ...(typeof cancellable === 'boolean' && { cancellable }),
      ...(typeof playbackProtected === 'boolean' && { playbackProtected }),
    },
  ]
}

export function readPreparationProgress(value: unknown): [AudioPreparationProgress] | null {
  // Unlike the readers above, this passes on the same object after checking four fields, so its
  // other properties arrive unchecked.
  const usable =
    isRecord(value) &&
    typeof value.requestId === 'string' &&
    typeof value.phase === 'string' &&
    isNumber(value.startedAt)
  return usable ? [value as unknown as AudioPreparationProgress] : null
}

export function readFlag(value: unknown): [boolean] | null {
  // The list keeps false apart from a rejected value: [false] is an answer, null is none.
  return typeof value === 'boolean' ? [value] : null
}

/**
 * Never null: anything but a record whose `active` is literally true means inactive.
 */
export function readActivity(value: unknown): [Activity] {
  return [{ active: isRecord(value) && value.active === true }]
}

export function readMtcError(value: unknown): [MtcError] | null {
  if (!isRecord(value)) return null
  const { session, error } = value
  return typeof session === 'string' && typeof error === 'string' ? [{ session, error }] : null
}
