import type { AudioFailure, AudioImportBatch, AudioImportResult } from '#shared/media/records'
import { failureText } from '#shared/text/failure-text'
import { isAudioImportCanceled, unwrapAudioResult } from '../audio-errors'
import { applyChecked } from '../card-checks'
import { type CardToCheck, checkCards } from './check-cards'
import type { ImportHost } from './import-host'
import { batchArrived, checksEnded, requestSent } from './import-progress'
import type { Importing, ImportRun } from './import-run'
import type { ImportTarget } from './import-target'
import {
  type ImportCursor,
  type ImportedFileInput,
  insertCards,
  newCard,
  newCursor,
  validateImportTarget,
} from './insert-files'

const NOT_SAVED = '已导入的音乐尚未保存，导入已暂停。请保留软件打开，检查磁盘空间和写入权限后重试保存'

type Answer = AudioImportResult | AudioFailure

/** Saves the library with its new cards. */
export async function checkpointImportedMusic(host: ImportHost, force: boolean): Promise<void> {
  try {
    await host.saveNow(force)
  } catch {
    throw new Error(NOT_SAVED)
  }
}

/** Of a request that answers in batches; to be asked for right before it. */
export function progressiveImportOptions(run: ImportRun) {
  run.counts = requestSent(run.counts)
  return { importRequestId: run.session.requestId, progressive: true }
}

/** Makes cards of the desktop side's answer, batch after batch, while the next one is being copied. */
export async function consumeImportResult(
  importing: Importing,
  run: ImportRun,
  response: Answer,
  target: ImportTarget,
): Promise<void> {
  const { host } = importing
  const { session } = run
  const cursor = newCursor(target)
  const base = run.counts.copyBase
  let next: Promise<Outcome> | null = null
  let before: AudioImportBatch | null = null
  let result: AudioImportResult
  let inBatches = false
  let saveFailed = false

  /** Saves the cards that are in, so that nothing of a long import is lost with the power. */
  async function checkpoint(force: boolean): Promise<void> {
    if (!inBatches || !cursor.published || saveFailed) return
    try {
      await checkpointImportedMusic(host, force)
    } catch (error) {
      saveFailed = true
      throw error
    }
  }
  const fail = (error: unknown) => {
    run.failed = true
    host.notify(failureText(error) || '导入未完成，请检查文件与磁盘空间', 'error')
  }
  try {
    session.assertActive()
    result = unwrapAudioResult(response)
    for (;;) {
      if (result.canceled) return
      const { batch } = result
      inBatches ||= batch !== undefined
      if (batch) followBatch(run, result, batch, before, base)
      else if (before) throw new Error('导入批次信息缺失，已停止继续导入，请重试')
      run.failures.push(...result.errors)

      const inserted = await insertImportedFiles(importing, run, cursor, result.files.map(inputOf))
      next = batch && !batch.done ? fetchNext(importing, run, batch) : null
      await checkCards(importing, run, inserted)
      if (batch) await checkpoint(!before || batch.done)
      session.assertActive()
      if (!batch || !next) return

      run.show({ phase: 'copying' })
      const outcome = await next
      if ('error' in outcome) throw outcome.error
      session.assertActive()
      result = unwrapAudioResult(outcome.answer)
      before = batch
    }
  } catch (error) {
    if (!isAudioImportCanceled(error) && !session.signal.aborted) {
      fail(error)
      await session.cancel().catch(() => {})
    }
    throw error
  } finally {
    await next
    if (session.signal.aborted) await checkpoint(true).catch(fail)
  }
}

export const inputOf = (file: AudioImportResult['files'][number]): ImportedFileInput => ({
  name: file.name || file.fileName,
  fileName: file.fileName,
  src: file.url,
  mediaId: file.id,
  format: file.extension.replace('.', ''),
  diagnosticId: file.diagnosticId,
})

/** Counts a batch, and refuses one that doesn't follow the batch before it. */
function followBatch(
  run: ImportRun,
  { files }: AudioImportResult,
  batch: AudioImportBatch,
  before: AudioImportBatch | null,
  base: number,
): void {
  const { planId, batchIndex, total, processed, done } = batch
  const handled = processed - (before?.processed ?? 0)
  const fits =
    planId.length > 0 &&
    planId.length <= 200 &&
    Number.isSafeInteger(total) &&
    total >= 0 &&
    Number.isSafeInteger(processed) &&
    processed <= total &&
    handled >= files.length &&
    done === (processed === total) &&
    batchIndex === (before ? before.batchIndex + 1 : 0) &&
    (!before || (planId === before.planId && total === before.total && handled > 0))
  if (!fits) throw new Error('导入批次信息不一致，已停止继续导入，请重试')
  run.counts = batchArrived(run.counts, base + total, handled - files.length)
}

type Outcome = { readonly answer: Answer } | { readonly error: unknown }

/** Its failure waits with its answer until this batch is through. */
async function fetchNext(
  { host }: Importing,
  { session }: ImportRun,
  { planId, batchIndex }: AudioImportBatch,
): Promise<Outcome> {
  try {
    const answer = await host.desktop!.ombrixDesktop.nextAudioImportBatch({
      importRequestId: session.requestId,
      planId,
      batchIndex: batchIndex + 1,
    })
    return { answer }
  } catch (error) {
    return { error }
  }
}

/** The files' cards, in their place in the show; those that are still to be checked. */
export async function insertImportedFiles(
  importing: Importing,
  run: ImportRun,
  cursor: ImportCursor,
  files: readonly ImportedFileInput[],
): Promise<CardToCheck[]> {
  validateImportTarget(importing, run, cursor)
  if (files.length === 0) return []
  const { categoryId, inboxItemId } = cursor.target
  const entries = files.map(
    (file, at): CardToCheck => ({
      card: newCard(file, run, at, categoryId),
      diagnosticId: file.diagnosticId,
    }),
  )
  if (inboxItemId !== undefined) {
    await insertInboxSong(importing, run, cursor, entries, inboxItemId)
    return []
  }
  insertCards(
    importing,
    run,
    cursor,
    entries.map(({ card }) => card),
  )
  return entries
}

/** A song from a phone is a card only when it plays: until then it stays in the inbox. */
async function insertInboxSong(
  importing: Importing,
  run: ImportRun,
  cursor: ImportCursor,
  [entry, ...others]: readonly CardToCheck[],
  inboxItemId: string,
): Promise<void> {
  if (!entry || others.length > 0) throw new Error('收件内容已变更，请重新选择')
  const card = { ...entry.card, id: `inbox-${inboxItemId}` }
  const playable = await importing.host.checks.inspectPlayableAudio(card.src, null, {
    diagnosticId: entry.diagnosticId,
    importRequestId: run.session.requestId,
    signal: run.session.signal,
    onProgress: () => run.show({ phase: 'checking', fileName: card.fileName }),
  })
  insertCards(importing, run, cursor, [{ ...card, ...applyChecked(card, playable) }])
  run.counts = checksEnded(run.counts, 1)
}
