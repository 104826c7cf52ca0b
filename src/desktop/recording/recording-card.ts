import type { ChildProcess } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type {
  RecordingDevice,
  RecordingDevices,
  RecordingEdit,
  RecordingTakeStatus,
} from '#shared/recording/records'
import { errorCode } from '../storage/files'
import type { Log } from '../storage/state-storage'
import { requireDiskSpace } from '../system/disk-budget'
import { writeRecordingExcerpt } from './capture/excerpt'
import { recordingFileName } from './capture/file-name'
import { CaptureRun, type CaptureTiming } from './capture-run'
import { createFolder, removeDraft, restoreDrafts } from './drafts'
import { createTake, isCapturing, isComplete, type RecordingTake, statusOf } from './take'
import type { RecordingGuard } from './windows/guard'

const NEEDED_BYTES = 2 * 1024 * 1024 * 1024
const MAX_UID = 1_000
const CHANGED = '录音状态已变化，请重新打开录音台'

const TIMING: CaptureTiming = { startMs: 90_000, stopMs: 10_000, graceMs: 2_000, diskCheckMs: 5_000 }

export interface RecordingCardOptions {
  /** The folder of all drafts. */
  root: string
  /** Null when this computer can record, else why not. */
  unsupported: () => string | null
  listDevices: () => Promise<RecordingDevice[]>
  /** A guarded recording holds the show's own sound too. */
  launch: (path: string, uid: string, guarded: boolean) => ChildProcess
  /** Guards a take when the recorder can't leave the show's own sound out of it. */
  guard?: RecordingGuard['start']
  notify: (status: RecordingTakeStatus | null) => void
  log: Log
  /** What else the page is told with the devices. */
  deviceOptions?: () => Partial<RecordingDevices>
  timing?: Partial<CaptureTiming>
  requireSpace?: (folder: string, bytes: number) => Promise<void>
}

/** Records one take at a time, and keeps each in a draft folder until the operator has decided about it. */
export class RecordingCard {
  #take: RecordingTake | null = null
  #run: CaptureRun | null = null
  /** Drafts that can't be made safe yet, the newest first. */
  #retained: RecordingTake[] = []
  #restored: Promise<void> | null = null
  #starting: Promise<unknown> | null = null
  readonly #requireSpace: (folder: string, bytes: number) => Promise<void>

  constructor(private readonly options: RecordingCardOptions) {
    this.#requireSpace = options.requireSpace ?? requireDiskSpace
  }

  get status(): RecordingTakeStatus | null {
    return this.#take && statusOf(this.#take)
  }

  /** Between the wish to record and the end of the recorder. */
  get capturing(): boolean {
    return this.#starting !== null || (this.#take !== null && isCapturing(this.#take))
  }

  /** A recorder may still write, even one that was given up. */
  get hasPendingCapture(): boolean {
    return this.capturing || this.#take?.unconfirmed === true
  }

  #restore(): Promise<void> {
    this.#restored ??= restoreDrafts(this.options.root, this.options.log).then(
      ({ take, retained }) => {
        this.#take = take
        this.#retained = retained
      },
      // What can't be listed can't be offered; a new recording says what is wrong with the folder.
      () => {},
    )
    return this.#restored
  }

  async devices(): Promise<RecordingDevices> {
    const { unsupported, listDevices, deviceOptions } = this.options
    await this.#restore()
    const none = (message: string) => ({ supported: false, devices: [], draft: this.status, message })
    const reason = unsupported()
    if (reason) return none(reason)
    try {
      const devices = await listDevices()
      return { supported: true, devices, draft: this.status, ...deviceOptions?.() }
    } catch {
      return none('无法读取系统音频输出，可重新打开录音台重试')
    }
  }

  /** With `release`, the show's sound waits until that is called. */
  async start(uid: string, release?: () => void): Promise<RecordingTakeStatus | null> {
    if (this.#starting) throw new Error('录音正在启动')
    const starting = this.#start(uid, release)
    this.#starting = starting
    try {
      return await starting
    } finally {
      this.#starting = null
    }
  }

  async #start(uid: unknown, release?: () => void): Promise<RecordingTakeStatus | null> {
    const { unsupported, root, launch, guard, timing } = this.options
    const reason = unsupported()
    if (reason) throw new Error(reason)
    if (typeof uid !== 'string' || uid.length > MAX_UID || uid.includes('\0')) {
      throw new Error('请选择有效的录音通道')
    }
    await this.#restore()
    const kept = this.#take
    if (kept && (kept.state !== 'failed' || kept.unconfirmed || kept.retained)) {
      throw new Error('请先保存或清除当前录音')
    }
    const take = createTake(root)
    this.#take = take
    try {
      await createFolder(root, true)
      await this.#requireSpace(root, NEEDED_BYTES)
      await createFolder(take.folder)
    } catch (error) {
      this.#take = null
      throw new Error(
        errorCode(error) === 'ENOSPC'
          ? '录音至少需要 2 GB 可用空间，请释放空间后重试'
          : '无法创建录音文件，请检查磁盘空间和目录权限',
      )
    }
    this.#run = new CaptureRun({
      take,
      drafts: root,
      timing: { ...TIMING, ...timing },
      launch: (path, guarded) => launch(path, uid, guarded),
      requireSpace: this.#requireSpace,
      release,
      guard,
      changed: () => {
        if (this.#take === take) this.#tell()
      },
    })
    this.#tell()
    await this.#run.launched
    return statusOf(take)
  }

  #tell(): void {
    this.options.notify(this.status)
  }

  #current(id: unknown, states: readonly RecordingTakeStatus['state'][]): RecordingTake {
    const take = this.#take
    if (!take || take.id !== id || !states.includes(take.state)) throw new Error(CHANGED)
    return take
  }

  /** Answers the take once its recorder has gone. */
  async stop(id: string): Promise<RecordingTakeStatus | null> {
    if (this.#starting) await this.#starting.catch(() => {})
    const take = this.#current(id, ['starting', 'recording', 'stopping', 'ready', 'failed'])
    if (isCapturing(take)) {
      this.#run?.stop()
      await this.#run?.done
    }
    return statusOf(take)
  }

  /** Answers the draft that takes its place. */
  async discard(id: string): Promise<RecordingTakeStatus | null> {
    const take = this.#current(id, ['ready', 'failed'])
    if (take.unconfirmed) throw new Error('录音组件仍在关闭，请稍后重试')
    const { state } = take
    take.state = 'discarding'
    this.#tell()
    try {
      await removeDraft(this.options.root, take)
    } catch (error) {
      take.state = state
      this.#tell()
      throw error
    }
    this.#take = this.#retained.shift() ?? null
    this.#tell()
    return this.status
  }

  /** Writes the operator's excerpt as a file of its own and hands it to the importer; the take stays as it is. */
  async exportThrough<T>(
    id: string,
    edit: RecordingEdit,
    signal: AbortSignal | undefined,
    importFile: (path: string) => Promise<T>,
  ): Promise<T> {
    const take = this.#current(id, ['ready'])
    take.state = 'exporting'
    this.#tell()
    let folder: string | null = null
    try {
      folder = await mkdtemp(join(take.folder, 'edition-'))
      const excerpt = join(folder, recordingFileName(edit.title))
      const requireSpace = (bytes: number) => this.#requireSpace(take.folder, bytes)
      await writeRecordingExcerpt(take.file, excerpt, { ...edit, peak: take.peak }, { signal, requireSpace })
      signal?.throwIfAborted()
      return await importFile(excerpt)
    } finally {
      take.state = 'ready'
      if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {})
      if (this.#take === take) this.#tell()
    }
  }

  /** The finished take, as the page hears it. */
  resolveMedia(id: unknown): { path: string; mimeType: string } | null {
    const take = this.#take
    return take && take.id === id && isComplete(take) ? { path: take.file, mimeType: 'audio/wav' } : null
  }

  /** Resolves once nothing records any more; `forPlayback` says that the show wants to sound. */
  async finalize(forPlayback = false): Promise<void> {
    if (this.#starting) await this.#starting.catch(() => {})
    if (forPlayback && this.#run) this.#run.yielded = true
    if (this.#take && isCapturing(this.#take)) this.#run?.stop()
    await this.#run?.done
  }
}
