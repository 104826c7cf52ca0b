import { lstat, mkdir, open, readdir, realpath, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { errorCode, isMissing, renameFresh } from '../storage/files'
import type { Log } from '../storage/state-storage'
import { t } from '../text/localization'
import { type RecordingDescription, readDescription } from './capture/description'
import { recoverEndpointTake } from './capture/endpoint-recovery'
import { HEADER_BYTES } from './capture/header'
import { readCapture } from './capture/read-capture'
import { summarizeCapture } from './capture/summary'
import { finite } from './recorder-program'
import { createTake, DRAFT, type RecordingTake, TAKE_ID } from './take'

const RECOVERED = '已恢复上次录音，可继续剪辑。'
const RETAINED = '录音草稿已保留。未能恢复可安全使用的片段，可重新打开软件重试或清除草稿。'

interface Found {
  take: RecordingTake
  changedAt: number
}

/** The newest recording that an earlier run has left, and behind it those that can't be made safe yet. */
export async function restoreDrafts(
  drafts: string,
  log: Log,
): Promise<{ take: RecordingTake | null; retained: RecordingTake[] }> {
  const entries = await readdir(drafts, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return []
    throw error
  })
  const whole: Found[] = []
  const retained: Found[] = []
  for (const entry of entries) {
    if (!entry.isDirectory() || !TAKE_ID.test(entry.name)) continue
    const take = createTake(drafts, entry.name)
    const found = await repairDraft(take)
    if (found) (take.retained ? retained : whole).push({ take, changedAt: found.changedAt })
  }
  const newestFirst = (list: Found[]) =>
    list.sort((a, b) => b.changedAt - a.changedAt).map(({ take }) => take)
  let newest: RecordingTake | null = null
  for (const take of newestFirst(whole)) {
    try {
      // An older one goes only if it reads.
      await openDraft(take)
      if (newest) await rm(take.folder, { recursive: true })
      else newest = take
    } catch (failure) {
      // Its sound may still be saved by hand, unless there is none.
      const size = await stat(take.file).then(
        ({ size }) => size,
        (error) => (isMissing(error) ? 0 : 1),
      )
      if (size === 0) await rm(take.folder, { recursive: true, force: true }).catch(() => {})
      else log(t('一段旧录音无法读取，已保留在 {0}', [take.folder]), failure)
    }
  }
  const waiting = newestFirst(retained)
  return { take: newest ?? waiting.shift() ?? null, retained: waiting }
}

/** Clears what was under way, and makes "take.wav" out of a raw recording. Null when there is nothing to offer. */
async function repairDraft(take: RecordingTake): Promise<{ changedAt: number } | null> {
  const { folder, file } = take
  const raw = join(folder, DRAFT.raw)
  const safeBytes = join(folder, DRAFT.safeBytes)
  const left = await readdir(folder).catch(() => [])
  for (const name of left.filter((name) => /^(edition-|recover-)/.test(name))) {
    await rm(join(folder, name), { recursive: true, force: true }).catch(() => {})
  }
  const facts = (path: string) =>
    lstat(path).catch((error) => (isMissing(error) ? null : ('unreadable' as const)))

  const rawFacts = await facts(raw)
  let fileFacts = await facts(file)
  if (fileFacts === 'unreadable' || (fileFacts === null && rawFacts === 'unreadable')) return null
  if (fileFacts && rawFacts) {
    const whole = await isWhole(file)
    if (whole === null) return null
    // An earlier recovery was cut short.
    if (!whole) fileFacts = null
  }
  if (!fileFacts && rawFacts && rawFacts !== 'unreadable') {
    try {
      await recoverEndpointTake(folder, safeBytes, raw)
      fileFacts = await lstat(file)
    } catch {
      Object.assign(take, { state: 'failed', retained: true, message: RETAINED })
      return { changedAt: rawFacts.mtimeMs }
    }
  }
  if (fileFacts && rawFacts) {
    await rm(raw).then(
      () => rm(safeBytes, { force: true }),
      () => {},
    )
  }
  if (fileFacts?.isFile()) return { changedAt: fileFacts.mtimeMs }
  if (!fileFacts) await rm(folder, { recursive: true, force: true }).catch(() => {})
  return null
}

/** Null when it can't be looked at. */
async function isWhole(path: string): Promise<boolean | null> {
  const file = await open(path, 'r').catch(() => null)
  if (!file) return null
  try {
    return await readCapture(file).then(
      () => true,
      () => false,
    )
  } finally {
    await file.close()
  }
}

/** Fills a take from its file; completes one whose recorder never did. */
async function openDraft(take: RecordingTake): Promise<void> {
  const file = await open(take.file, 'r+')
  try {
    const capture = await readCapture(file, true)
    const saved = await readDescription(join(take.folder, DRAFT.description), capture)
    const description = saved ?? (await readDescription(join(take.folder, DRAFT.pendingDescription), capture))
    const { waveform, peak } = description ?? (await summarizeCapture(file, capture))
    Object.assign(take, {
      state: 'ready',
      seconds: capture.frames / capture.rate,
      rate: capture.rate,
      channels: capture.channels,
      waveform: waveform.map((value) => finite(value, 4)),
      peak: finite(peak, 64),
      device: description?.device ?? '',
      message: description?.message ?? (saved ? undefined : RECOVERED),
    })
    if (!saved) await describeDraft(take).catch(() => {})
  } finally {
    await file.close()
  }
}

/** Keeps what is known of a finished take beside it. */
export async function describeDraft(take: RecordingTake): Promise<void> {
  const { seconds, rate, channels, peak, waveform, device, message } = take
  const description: RecordingDescription = { seconds, rate, channels, peak, waveform, device, message }
  const pending = join(take.folder, DRAFT.pendingDescription)
  await writeFile(pending, JSON.stringify(description), { mode: 0o600 })
  await renameFresh(pending, join(take.folder, DRAFT.description))
}

/** Whether a file holds sound behind its header. */
export async function holdsSound(path: string): Promise<boolean> {
  return stat(path).then(
    ({ size }) => size > HEADER_BYTES,
    (error) => !isMissing(error),
  )
}

/** Removes a draft folder with everything in it, and nothing that only claims to be one. */
export async function removeDraft(drafts: string, take: RecordingTake): Promise<void> {
  const { id, folder, file } = take
  if (!TAKE_ID.test(id) || dirname(folder) !== drafts || dirname(file) !== folder) {
    throw new Error('无效的录音草稿路径')
  }
  const facts = await lstat(folder).catch((error) => {
    if (isMissing(error)) return null
    throw error
  })
  if (!facts) return
  if (!facts.isDirectory() || dirname(await realpath(folder)) !== (await realpath(drafts))) {
    throw new Error('无效的录音草稿目录')
  }
  if (take.retained) {
    // A recorder that survived still writes it; what else is there can still save the sound.
    await rm(join(folder, DRAFT.raw), { force: true }).catch((error) => {
      if (!['EBUSY', 'EPERM', 'EACCES'].includes(errorCode(error) ?? '')) throw error
      throw new Error('无法清除录音草稿，请待录音组件退出并检查目录权限后重试')
    })
  }
  await rm(folder, { recursive: true, force: true })
}

export const createFolder = (path: string, recursive = false) => mkdir(path, { recursive, mode: 0o700 })
