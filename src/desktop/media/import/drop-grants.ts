import { randomUUID } from 'node:crypto'
import { extname, isAbsolute } from 'node:path'
import { MAX_IMPORT_COUNT } from '#shared/media/formats'
import { t } from '../../text/localization'

const LIFE_MS = 60_000
const PACKAGE_EXTENSION = '.ombrix'

interface Grant {
  owner: number
  file: string
  /** The import that it belongs to; such a grant lives as long as the import. */
  requestId?: string
  expires: number
}

/** What the handles are wanted for: a show package, or anything that is none. */
export type DropKind = 'audio' | 'show'

/**
 * The paths of dropped files, for which the page only gets handles: each works once, for the page
 * that it was made for, and for a minute.
 */
export class DropFileGrants {
  readonly #grants = new Map<string, Grant>()
  readonly #now: () => number

  constructor(now: () => number = () => performance.now()) {
    this.#now = now
  }

  issue(owner: number, paths: unknown, requestId?: string): string[] {
    const now = this.#now()
    for (const [handle, { expires }] of this.#grants) if (expires <= now) this.#grants.delete(handle)
    if (!isPathList(paths) || paths.length + this.#grants.size > 3 * MAX_IMPORT_COUNT) {
      throw new Error(t('无效的拖入文件'))
    }
    const expires = requestId ? Number.POSITIVE_INFINITY : now + LIFE_MS
    return paths.map((file) => {
      const handle = randomUUID()
      this.#grants.set(handle, { owner, file, expires, ...(requestId ? { requestId } : {}) })
      return handle
    })
  }

  /** Exchanges the handles for their paths. A refused list uses up none of them. */
  take(owner: number, handles: unknown, kind: DropKind, requestId?: string): string[] {
    if (!isList(handles) || new Set(handles).size !== handles.length) throw new Error(t('请重新拖入文件'))
    const now = this.#now()
    const files = handles.map((handle) => {
      const grant = this.#grants.get(handle as string)
      const isMine = grant?.owner === owner && (!grant.requestId || grant.requestId === requestId)
      const isPackage = grant && extname(grant.file).toLowerCase() === PACKAGE_EXTENSION
      if (!grant || !isMine || grant.expires <= now || isPackage !== (kind === 'show')) {
        throw new Error(t('拖入文件已失效，请重新拖入'))
      }
      return grant.file
    })
    for (const handle of handles) this.#grants.delete(handle as string)
    return files
  }

  /** Forgets the page's handles of one import, or all that it has. */
  release(owner: number, requestId?: string): void {
    for (const [handle, grant] of this.#grants) {
      if (grant.owner !== owner) continue
      if (requestId === undefined || grant.requestId === requestId) this.#grants.delete(handle)
    }
  }
}

const isList = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.length > 0 && value.length <= MAX_IMPORT_COUNT

const isPathList = (value: unknown): value is string[] =>
  isList(value) && value.every((path) => typeof path === 'string' && !path.includes('\0') && isAbsolute(path))
