import { createHash } from 'node:crypto'
import { isAbsolute } from 'node:path'
import { isRecord } from '#shared/values'
import type { OwnedFile } from './owned-files'

export const EDITION = 'pro'
/** In each stage and store: whose it is, and whether it is whole. */
export const MARKER = '.ombrix-project-store.json'

const STORAGE_MODES = ['default', 'install'] as const
/** In the user's own data folder, or beside the installed program. */
export type StorageMode = (typeof STORAGE_MODES)[number]
export const isMode = (value: unknown): value is StorageMode => STORAGE_MODES.some((mode) => mode === value)

/** The folder that holds the stores, beside the program and in the user's own folder. */
export const CONTAINER = '工程文件'
const STORE = '资料-'
const STAGE = '.迁移中-'

export const isMoveId = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f-]{36}$/.test(value)

/** A finished copy, and one that is being made. */
export const storeName = (id: string) => STORE + id
export const stageName = (id: string) => STAGE + id
export const isStoreName = (name: string) => name.startsWith(STORE) && isMoveId(name.slice(STORE.length))

/** Ties every record to one user's data folder: copied elsewhere, it counts for nothing. */
export interface Ownership {
  readonly owner: string
  readonly edition: typeof EDITION
}

export const ownershipOf = (userFolder: string): Ownership => ({
  owner: createHash('sha256').update(`${userFolder.toLowerCase()}\0${EDITION}`).digest('hex'),
  edition: EDITION,
})

export interface ActiveStore extends Ownership {
  readonly mode: StorageMode
  readonly root: string
}

/** Where the project lies, and what is to become of it. */
export interface StorageLocation extends Ownership {
  readonly version: 1
  readonly active: ActiveStore
  /** Waits for the next start. */
  readonly pending?: StorageMode | null
  readonly lastError?: string | null
  /** A move that is done, but for the removal of its old copy. */
  readonly migrationId?: string | null
}

/** What a copy in progress would leave behind. */
export interface MoveTransaction extends Ownership {
  readonly version: 1
  readonly id: string | null
  readonly mode?: StorageMode
  readonly source?: string
  readonly stage?: string
  readonly target?: string
}

export interface MovedFile extends OwnedFile {
  readonly sha256: string
}

/** Everything that the old copy may lose. */
export interface MoveJournal extends Ownership {
  readonly version: 1
  readonly id: string
  readonly source: string
  readonly target: string
  readonly files: readonly MovedFile[]
  readonly cleanupCompletedAt?: string
  readonly removed?: number
}

export interface StoreMarker extends Ownership {
  readonly version: 1
  readonly complete: boolean
  readonly id: string
}

/** The tests by which stored records are read. */
export function recordsOf({ owner, edition }: Ownership) {
  const isOwn = (value: unknown): value is Record<string, unknown> & Ownership =>
    isRecord(value) && value.version === 1 && value.owner === owner && value.edition === edition
  return {
    isMarker: (value: unknown): value is StoreMarker => isOwn(value) && isMoveId(value.id),
    isLocation: (value: unknown): value is StorageLocation =>
      isOwn(value) &&
      isRecord(value.active) &&
      isMode(value.active.mode) &&
      typeof value.active.root === 'string' &&
      isAbsolute(value.active.root) &&
      (value.pending == null || isMode(value.pending)),
    isTransaction: (value: unknown): value is MoveTransaction => isOwn(value),
    isJournal: (value: unknown): value is MoveJournal => isOwn(value) && Array.isArray(value.files),
  }
}
