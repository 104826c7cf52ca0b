import { createHash, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, open, rm, stat, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { renameFresh } from '../storage/files'
import type { StateStorage } from '../storage/state-storage'
import type { FreeSpaceQuery } from '../system/disk-budget'
import { t } from '../text/localization'
import type { ControlFiles } from './control-files'
import { digestOf, listOwnedFiles, type OwnedFile, refuseLinks, validateStore } from './owned-files'
import { MARKER, type MovedFile, type StorageMode, type StoreMarker, stageName, storeName } from './records'

const SMALLEST_MARGIN = 64 * 1024 * 1024
const REPORT_EVERY_MS = 150

export interface MoveProgress {
  readonly phase: 'preparing' | 'copy' | 'verify' | 'canceled' | 'committing' | 'complete'
  /** In bytes. */
  readonly done: number
  readonly total: number
  readonly files: number
  readonly totalFiles: number
}

export const cancelled = () =>
  Object.assign(new Error(t('已取消迁移，原工程资料已保留')), { code: 'migration_canceled' })
export const isCancelled = (error: unknown) => (error as { code?: unknown })?.code === 'migration_canceled'

interface Move {
  readonly storage: StateStorage
  readonly controls: ControlFiles
  readonly freeSpace: FreeSpaceQuery
  readonly source: string
  /** Holds the stores of the target's kind. */
  readonly container: string
  readonly mode: StorageMode
  readonly signal: AbortSignal
  report(progress: MoveProgress): void
  /** From here on the move can't be cancelled; resolves once the new store is the one in use. */
  commit(target: string, id: string): Promise<void>
}

/**
 * Copies the project into a folder of its own, checks every file, and only then lets the location name it. The
 * source is never touched, so that whatever stops this leaves the project where it was.
 */
export async function moveProject(move: Move): Promise<void> {
  const { storage, controls, freeSpace, source, container, mode, signal, commit } = move
  let count = { done: 0, total: 0, files: 0, totalFiles: 0 }
  const report = (phase: MoveProgress['phase']) => move.report({ phase, ...count })
  const check = () => {
    if (signal.aborted) throw cancelled()
  }

  report('preparing')
  await refuseLinks(source)
  await validateStore(storage, source)
  const files = await listOwnedFiles(source, signal).catch((error) => {
    check()
    throw error
  })
  const total = files.reduce((sum, { size }) => sum + size, 0)
  count = { ...count, total, totalFiles: files.length }
  await mkdir(container, { recursive: true })
  await refuseLinks(container)
  const { bavail, bsize } = await freeSpace(container)
  if (Number(bavail * bsize) < total + Math.max(SMALLEST_MARGIN, total / 100)) {
    throw new Error(t('目标磁盘空间不足，原工程未移动，请释放空间后重试'))
  }
  check()

  const id = randomUUID()
  const stage = join(container, stageName(id))
  const target = join(container, storeName(id))
  const mark = (complete: boolean) => {
    const marker: StoreMarker = { version: 1, ...controls.own, complete, id }
    return storage.writeAtomic(join(stage, MARKER), JSON.stringify(marker))
  }
  await controls.transaction.write({ id, mode, source, stage, target })
  try {
    await mkdir(stage)
    await mark(false)
    report('copy')
    const moved: MovedFile[] = []
    let reportedAt = 0
    for (const file of files) {
      check()
      const sha256 = await copyChecked(file, { source, stage, check }, (bytes) => {
        count = { ...count, done: count.done + bytes }
        if (performance.now() - reportedAt < REPORT_EVERY_MS) return
        reportedAt = performance.now()
        report('copy')
      })
      count = { ...count, files: count.files + 1 }
      report('verify')
      moved.push({ ...file, sha256 })
    }
    await validateStore(storage, stage)
    await mark(true)
    check()
    await renameFresh(stage, target)
    await controls.journal.write({ version: 1, ...controls.own, id, source, target, files: moved })
    check()
    report('committing')
    await commit(target, id)
    report('complete')
  } catch (error) {
    await rm(stage, { recursive: true, force: true }).catch(() => {})
    if (isCancelled(error)) {
      await rm(target, { recursive: true, force: true })
      report('canceled')
    }
    throw error
  }
}

interface Way {
  readonly source: string
  readonly stage: string
  readonly check: () => void
}

/** Copies one file, reads it back from the disk, and makes sure that nobody changed it meanwhile. */
async function copyChecked(file: OwnedFile, { source, stage, check }: Way, onBytes: (bytes: number) => void) {
  const from = join(source, file.relative)
  const to = join(stage, file.relative)
  await mkdir(dirname(to), { recursive: true })
  const hash = createHash('sha256')
  const handle = await open(to, 'wx', 0o600)
  try {
    for await (const piece of createReadStream(from) as AsyncIterable<Buffer>) {
      check()
      hash.update(piece)
      await handle.writeFile(piece)
      onBytes(piece.length)
    }
    await handle.sync()
  } finally {
    await handle.close()
  }
  const sha256 = hash.digest('hex')
  if ((await digestOf(to, check)) !== sha256) throw new Error(t('工程文件校验未通过，原资料已保留'))
  await utimes(to, file.atimeMs / 1000, file.mtimeMs / 1000)
  const { size, mtimeMs } = await stat(from)
  if (size !== file.size || mtimeMs !== file.mtimeMs) {
    throw new Error(t('工程资料仍在变化，已取消迁移，请完全退出后重试'))
  }
  return sha256
}
