import { isRecord } from '../values'
import type { SyncProject } from './records'

// biome-ignore lint/suspicious/noControlCharactersInRegex: no identifier may hold them
const CONTROL = /[\u0000-\u001f\u007f]/

/** Of an installation, a computer or a ticket: 16 random bytes. */
export const isHex32 = (value: unknown): value is string =>
  typeof value === 'string' && /^[a-f0-9]{32}$/.test(value)

/** Of a show: the SHA-256 of what its music is. */
export const isFingerprint = (value: unknown): value is string =>
  typeof value === 'string' && /^[a-f0-9]{64}$/.test(value)

/** An identifier that another computer gave to a show or a card. */
export const validSource = (value: unknown): value is string =>
  typeof value === 'string' && value.length >= 1 && value.length <= 256 && !CONTROL.test(value)

export function validProject(value: unknown): value is SyncProject {
  if (!isRecord(value)) return false
  const { originId, sourceId, name, revision } = value
  return (
    isHex32(originId) &&
    validSource(sourceId) &&
    typeof name === 'string' &&
    name.length <= 4096 &&
    isRevision(revision)
  )
}

export const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

export const isRevision = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) > 0

type Identity = Pick<SyncProject, 'originId' | 'sourceId'>

/** Whether both are there and name one show; it may have another name by now. */
export const sameProject = (one: Identity | null | undefined, other: Identity | null | undefined) =>
  !!one && !!other && one.originId === other.originId && one.sourceId === other.sourceId
