/*
 * Lets a page pick lyrics files within a session, which has a token and a set of allowed paths.
 * Beginning one either opens the system's dialog and reads the choice at once, or returns a first
 * listing to browse from. Each further listing adds to the allowed paths, and a read takes nothing
 * outside them. Listing and reading are jobs of ForeignFiles that carry the session's signal, so
 * ending a session stops them.
 */
import { realpath } from 'node:fs/promises'
import { dirname, parse } from 'node:path'
import {
  type LyricsDirectoryListing,
  type LyricsImportBegin,
  type LyricsImportResult,
  type LyricsLocation,
  PICKER_CANCELED,
} from '#shared/lyrics/import'
import type { ForeignFiles } from '../../foreign/foreign-files'
import type { DesktopHost, HostWindow, PageId, PathKind } from '../../host/host'
import { anySignal } from '../../jobs/cancellation'
import { errorCode } from '../../storage/files'
import { t } from '../../text/localization'
import { DEFAULT_LIMITS, type ImportLimits } from './limits'
import { pathKey, readFailure, validPath } from './paths'
import { type LyricsImportSession, LyricsImportSessions } from './sessions'

/**
 * The order is that of the places shown, and of the folders tried for the first listing.
 */
const STANDARD_FOLDERS = [
  ['desktop', '桌面'],
  ['downloads', '下载'],
  ['documents', '文稿'],
  ['music', '音乐'],
  ['home', '个人文件夹'],
] as const satisfies readonly (readonly [PathKind, string])[]

interface StandardFolder extends LyricsLocation {
  readonly kind: PathKind
}

/** A network folder that has gone gives way to the next one. */
const FIRST_LISTING_MS = 3_000

const READING = '正在读取歌词，请稍候'

export interface LyricsImporterOptions {
  host: Pick<DesktopHost, 'info' | 'path' | 'dialogs'>
  foreign: ForeignFiles
  limits?: Partial<ImportLimits>
  now?: () => number
}

/**
 * Reads lyrics files for the page, which can't name files by itself: it may read what a listing of its own picker
 * has shown, or what the operator chose in the system's dialog.
 */
export class LyricsImporter {
  readonly #host: LyricsImporterOptions['host']
  readonly #limits: ImportLimits
  readonly #sessions: LyricsImportSessions
  readonly #foreign: ForeignFiles
  /**
   * Pages whose begin is still under way. A second begin would end the session that the first one
   * is working with.
   */
  readonly #opening = new Set<PageId>()
  /** One read at a time, whoever asks. */
  #importing = false
  /** Where the next picker begins. */
  #lastFolder = ''

  constructor({ host, foreign, limits, now }: LyricsImporterOptions) {
    this.#foreign = foreign
    this.#host = host
    this.#limits = { ...DEFAULT_LIMITS, ...limits }
    this.#sessions = new LyricsImportSessions(now)
  }

  async begin(window: HostWindow): Promise<LyricsImportBegin> {
    const owner = window.page
    // Nothing is awaited between this check and the mark below, so two calls can't both get
    // through.
    if (this.#opening.has(owner) || this.#importing || this.#sessions.isBusy(owner)) throw new Error(READING)
    this.#opening.add(owner)
    try {
      const session = this.#sessions.open(owner)
      try {
        return this.#host.info.features.choosesBoth
          ? await this.#choose(window, session)
          : await this.#browse(owner, session)
      } catch (error) {
        // A picker that never appeared must not go on taking up one of the limited places.
        this.#sessions.end(owner, session.token)
        throw error
      }
    } finally {
      this.#opening.delete(owner)
    }
  }

  async list(
    owner: PageId,
    token: unknown,
    folder: unknown,
    limit?: AbortSignal,
  ): Promise<LyricsDirectoryListing> {
    const session = this.#sessions.use(owner, token)
    if (session.busy) throw new Error(READING)
    session.busy = true
    try {
      const wanted = { path: validPath(folder), limits: this.#limits }
      // Whichever comes first stops the listing: the end of the session or the caller's time
      // limit.
      const signal = anySignal(session.ending.signal, limit)
      const listing = await this.#foreign.run('listLyrics', wanted, { signal })
      const shown = [listing.path, ...listing.items.map(({ path }) => path)]
      // Keeps the set from growing without end while the operator browses. With a limit of 100, 80
      // allowed paths and a folder of 30 items, 80 + 31 - 1 is 110, so the old ones go and 31
      // remain. Paths from earlier listings are then refused until they are shown again.
      if (session.allowed.size + shown.length - 1 > this.#limits.visited) session.allowed.clear()
      for (const path of shown) session.allowed.add(this.#keyOf(path))
      this.#lastFolder = listing.path
      return listing
    } catch (error) {
      // Asks the session's signal alone; a time limit that ran out is reported as a failure of its
      // own.
      if (session.ending.signal.aborted) throw new Error(PICKER_CANCELED, { cause: error })
      // An error without a code passes unchanged; one with a code is put into words for the
      // operator.
      throw errorCode(error) === undefined ? error : new Error(readFailure(error), { cause: error })
    } finally {
      session.busy = false
    }
  }

  /** Ends the session, unless the request itself is refused. */
  async read(owner: PageId, token: unknown, given: unknown): Promise<LyricsImportResult> {
    const session = this.#sessions.use(owner, token)
    if (session.busy || this.#importing) throw new Error(READING)
    if (!Array.isArray(given) || given.length === 0 || given.length > this.#limits.files) {
      throw new Error('请选择歌词文件或文件夹，单次选择数量过多时请分批导入')
    }
    const paths = given.map(validPath)
    // One path from outside refuses the whole request. Up to here nothing is marked as busy, so
    // the picker stays open for another choice.
    if (!paths.every((path) => session.allowed.has(this.#keyOf(path)))) {
      throw new Error('所选文件不属于当前选择窗口，请重新选择')
    }
    const { signal } = session.ending
    session.busy = true
    this.#importing = true
    try {
      const { platform } = this.#host.info
      return await this.#foreign.run('readLyrics', { paths, limits: this.#limits, platform }, { signal })
    } catch (error) {
      // Closing the picker during a read is an ordinary outcome, so the page gets an empty result
      // instead of an error.
      if (signal.aborted) return { canceled: true, entries: [], failures: [], failed: 0 }
      throw error
    } finally {
      // Runs after success, failure and cancellation alike; a flag left set would refuse later
      // reads from any page.
      this.#importing = false
      session.busy = false
      this.#sessions.end(owner, session.token)
    }
  }

  cancel(owner: PageId, token?: unknown): true {
    this.#sessions.end(owner, token)
    return true
  }

  /** The system's own dialog takes files and folders together. */
  async #choose(window: HostWindow, session: LyricsImportSession): Promise<LyricsImportBegin> {
    const chosen = await this.#host.dialogs.open({
      parent: window,
      title: t('导入 LRC 歌词'),
      button: t('导入'),
      defaultPath: this.#lastFolder || this.#host.path('downloads'),
      kind: 'both',
      several: true,
      filters: [{ name: 'LRC', extensions: ['lrc'] }],
    })
    const paths = chosen.map(validPath)
    const [first] = paths
    // A closed dialog gives no paths. The session may also have ended while the dialog stood open,
    // and then the choice no longer counts.
    if (first === undefined || session.ending.signal.aborted) {
      this.#sessions.end(window.page, session.token)
      return { mode: 'native', canceled: true, entries: [], failures: [], failed: 0 }
    }
    // The choice takes the place of a listing here; without it, the check in read would refuse
    // these paths.
    for (const path of paths) session.allowed.add(this.#keyOf(path))
    this.#lastFolder = dirname(first)
    return { mode: 'native', ...(await this.read(window.page, session.token, paths)) }
  }

  async #browse(owner: PageId, { token }: LyricsImportSession): Promise<LyricsImportBegin> {
    const [standard, drives] = await Promise.all([this.#standardFolders(), this.#otherDrives()])
    const downloads = standard.find(({ kind }) => kind === 'downloads')
    // The last folder comes first, then downloads, then the others in their order. A set keeps the
    // first place of a duplicate, so no folder is tried twice.
    const folders = new Set([this.#lastFolder, downloads?.path, ...standard.map(({ path }) => path)])
    for (const folder of folders) {
      // Made anew for each folder, so a slow one doesn't use up the time of the next.
      const limit = AbortSignal.timeout(FIRST_LISTING_MS)
      // An unset last folder or a missing downloads folder is skipped, and a failed listing just
      // leads to the next candidate.
      const directory = folder && (await this.list(owner, token, folder, limit).catch(() => null))
      if (directory) return { mode: 'browse', token, locations: locationsOf(standard, drives), directory }
    }
    throw new Error('未找到可读取的文件夹，请检查系统权限')
  }

  /** Those that the system has. One that was moved to another disk is a link, and stands for its target. */
  async #standardFolders(): Promise<StandardFolder[]> {
    const folders: StandardFolder[] = []
    for (const [kind, name] of STANDARD_FOLDERS) {
      try {
        // A folder that doesn't exist makes realpath throw, and is left out.
        folders.push({ kind, name: t(name), path: await realpath(validPath(this.#host.path(kind))) })
      } catch {}
    }
    return folders
  }

  /** On Windows each drive has a root of its own. */
  async #otherDrives(): Promise<string[]> {
    if (this.#host.info.platform !== 'win32') return []
    // A failed search costs the extra drives, not the picker.
    return this.#foreign.run('findDrives', undefined, { once: true }).catch(() => [])
  }

  /**
   * Paths are stored and looked up through this same key; a bare path on either side could miss
   * its match.
   */
  readonly #keyOf = (path: string): string => pathKey(path, this.#host.info.platform)
}

function locationsOf(folders: readonly StandardFolder[], drives: readonly string[]): LyricsLocation[] {
  // Keyed by path, so two standard folders that share one appear once, under the first name.
  const names = new Map<string, string>()
  for (const { name, path } of folders) if (!names.has(path)) names.set(path, name)
  const [first] = folders
  // Replaces the name if a standard folder is itself the root. From C:\Users\a\Desktop the root is
  // C:\, so of the drives C:\ and D:\ just the second is added below, under its own path.
  if (first) names.set(parse(first.path).root, t('磁盘根目录'))
  for (const drive of drives) if (!names.has(drive)) names.set(drive, drive)
  return Array.from(names, ([path, name]) => ({ name, path }))
}
