import { appendFileSync } from 'node:fs'
import { lstat, mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isMissing } from '../storage/files'
import { stillRuns } from '../system/process-facts.mjs'
import { abortable, isCanceled, throwIfAborted } from './cancellation'
import { audioError, MediaError } from './errors'
import { type OutputRoom, outputRoom } from './output-room'

/** Lies in every folder that a tool may still write into; a start clears such a folder once the tool is gone. */
export const OWNER_MARKER = '.termination-pending'
const WRITERS = /^process (\d+) since (\d+)$/gm
const JOB_FOLDER = /^(?:ombrix-audio|compatible|seekable)-[A-Za-z0-9]{6}$/
const EMPTY_WAV_BYTES = 44

export type JobFolderPrefix = 'ombrix-audio-' | 'compatible-' | 'seekable-'

/** A finished file in a folder of its own; whoever gets it calls `cleanup` when done with it. */
export interface WorkFile {
  path: string
  cleanup: () => Promise<void>
}

export async function makeJobFolder(root: string, prefix: JobFolderPrefix): Promise<string> {
  await mkdir(root, { recursive: true, mode: 0o700 })
  return mkdtemp(join(root, prefix))
}

/** Marks a job's folder before its child starts. The marker goes only with the whole folder. */
export async function protectAudioOutput(directory: string, signal?: AbortSignal): Promise<void> {
  throwIfAborted(signal)
  await writeFile(join(directory, OWNER_MARKER), 'Audio output ownership is not yet released.\n', {
    flag: 'wx',
    mode: 0o600,
  })
  throwIfAborted(signal)
}

/** Notes which process writes into a marked folder, as soon as it runs. */
export function nameAudioWriter(directory: string, id: number): void {
  appendFileSync(join(directory, OWNER_MARKER), `process ${id} since ${Date.now()}\n`)
}

const writersOf = async (directory: string) =>
  [...(await readFile(join(directory, OWNER_MARKER), 'utf8')).matchAll(WRITERS)].map(([, id, since]) => ({
    id: Number(id),
    since: Number(since),
  }))

/** Ends the tools that a killed program has left behind at their work. */
export async function endAudioWriters(directory: string): Promise<void> {
  // Windows ends them with the program, and can't tell them from others.
  if (process.platform === 'win32') return
  for (const { id, since } of await writersOf(directory).catch(() => [])) {
    if (await stillRuns(id, since)) process.kill(id, 'SIGKILL')
  }
}

/** Removes a failed job's folder as far as that is safe now, and the rest once it is. */
export async function cleanupAudioOutput(cleanup: () => Promise<void>, error: unknown): Promise<void> {
  const ignoring = () => cleanup().catch(() => {})
  const failure = error instanceof MediaError ? error : undefined
  if (failure?.toolGone) {
    void failure.toolGone.then(ignoring)
  } else if (failure && isCanceled(failure)) {
    setImmediate(ignoring)
  } else {
    await ignoring()
  }
}

export interface WorkFileOptions {
  root: string
  prefix: JobFolderPrefix
  fileName: string
  signal?: AbortSignal
  /** False when no child writes the file, which then needs no marker. */
  writtenByTool?: boolean
}

/** Lets `produce` write one file into a new folder of its own, which goes again if that fails. */
export async function withOutput(
  options: WorkFileOptions,
  produce: (path: string, room: OutputRoom) => Promise<void>,
): Promise<WorkFile> {
  const { signal, writtenByTool = true } = options
  throwIfAborted(signal)
  const folder = await makeJobFolder(options.root, options.prefix)
  const path = join(folder, options.fileName)
  const cleanup = () => rm(folder, { recursive: true, force: true })
  try {
    if (writtenByTool) await protectAudioOutput(folder, signal)
    const room = await outputRoom(folder)
    await produce(path, room)
    const { size } = await abortable(stat(path), signal)
    room.require(size)
    if (size <= EMPTY_WAV_BYTES) throw audioError('音频中没有可播放的数据')
    throwIfAborted(signal)
    return { path, cleanup }
  } catch (error) {
    if (writtenByTool) await cleanupAudioOutput(cleanup, error)
    else await cleanup().catch(() => {})
    throw error
  }
}

const isRealFolder = (path: string) =>
  lstat(path).then(
    (status) => status.isDirectory(),
    () => false,
  )

/** Removes the folders that jobs of earlier runs left in a work root, except marked ones. */
export async function cleanupAudioJobTemps(root: string): Promise<{ removed: number; protected: number }> {
  const counts = { removed: 0, protected: 0 }
  if (!(await isRealFolder(root))) return counts
  for (const name of await readdir(root)) {
    const folder = join(root, name)
    if (!JOB_FOLDER.test(name) || !(await isRealFolder(folder))) continue
    if (await mayBeWritten(folder)) {
      counts.protected += 1
      continue
    }
    try {
      await rm(folder, { recursive: true })
      counts.removed += 1
    } catch {
      // It stays for the next start.
    }
  }
  return counts
}

async function mayBeWritten(folder: string): Promise<boolean> {
  try {
    const writers = await writersOf(folder)
    const running = await Promise.all(writers.map(({ id, since }) => stillRuns(id, since)))
    return writers.length === 0 || running.includes(true)
  } catch (error) {
    return !isMissing(error)
  }
}
