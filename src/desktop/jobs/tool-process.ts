import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { constants, setPriority } from 'node:os'
import { OWN_GROUP } from '../system/own-group'
import { abortError, throwIfAborted } from './cancellation'
import { deferred } from './deferred'
import { type JobErrorCode, MediaError } from './errors'
import { nameAudioWriter } from './work-folders'

const KILL_GRACE_MS = 1500

/** Tools whose killed child has not been seen to exit: no further child is started from them. */
const quarantined = new Map<string, ChildProcess>()

export interface ToolOptions {
  /** Absolute path of FFmpeg. */
  ffmpegPath: string
  args: readonly string[]
  /** The marked folder into which it writes. */
  outputFolder?: string
  stdio?: SpawnOptions['stdio']
  /** For the operator when there is no such tool, or the system doesn't start it. */
  startMessage?: string
  timeoutMs: number
  timeoutMessage?: string
  timeoutCode?: JobErrorCode
  signal?: AbortSignal
  /** Either may throw, which stops the job with the thrown error. */
  onStdout?: (chunk: Buffer) => void
  onStderr?: (chunk: Buffer) => void
  killGraceMs?: number
  spawnProcess?: typeof spawn
  lowerPriority?: (pid: number) => void
}

export interface ToolJob {
  child: ChildProcess
  /** The exit code, which each caller judges; rejects only when the job was stopped. */
  promise: Promise<{ code: number | null }>
  cancel: (error?: Error) => void
}

const belowNormal = (pid: number) => setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL)

/**
 * Runs FFmpeg once: no shell, below-normal priority, a time limit, and a forced kill whose success
 * is checked. The job settles when the child's pipes are closed, since its last line may matter.
 */
export function startAudioProcess(options: ToolOptions): ToolJob {
  const { ffmpegPath, signal } = options
  throwIfAborted(signal)
  if (quarantined.has(ffmpegPath)) {
    throw new MediaError('音频处理组件尚未退出，请稍后重试或重新启动软件', 'native_worker_unavailable')
  }

  let child: ChildProcess
  try {
    child = (options.spawnProcess ?? spawn)(ffmpegPath, [...options.args], {
      stdio: options.stdio ?? ['ignore', 'pipe', 'pipe'],
      shell: false,
      ...OWN_GROUP,
    })
  } catch (error) {
    const message = options.startMessage ?? '音频处理组件无法启动，请重新安装软件'
    throw new MediaError(message, 'preparation_unavailable', error)
  }

  if (options.outputFolder && child.pid) nameAudioWriter(options.outputFolder, child.pid)

  const gone = deferred<void>()
  const result = deferred<{ code: number | null }>()
  let closed = false
  let failure: Error | undefined
  let graceTimer: NodeJS.Timeout | undefined

  const stop = (error: Error) => {
    if (closed || failure) return
    failure = error
    clearTimeout(limit)
    try {
      child.kill('SIGKILL')
    } catch (killError) {
      failure.cause ??= killError
    }
    graceTimer = setTimeout(() => {
      quarantined.set(ffmpegPath, child)
      const pending = error instanceof MediaError ? error : new MediaError(error.message, undefined, error)
      pending.toolGone = gone.promise
      release()
      result.reject(pending)
    }, options.killGraceMs ?? KILL_GRACE_MS)
  }
  const cancel = (error?: Error) => stop(error ?? abortError(signal))
  const onAbort = () => cancel()

  const limit = setTimeout(
    () =>
      stop(
        new MediaError(
          options.timeoutMessage ?? '音频处理超时，请稍后重试',
          options.timeoutCode ?? 'preparation_timeout',
        ),
      ),
    options.timeoutMs,
  )

  function release() {
    clearTimeout(limit)
    clearTimeout(graceTimer)
    signal?.removeEventListener('abort', onAbort)
  }

  const onClosed = (code: number | null) => {
    if (closed) return
    closed = true
    if (quarantined.get(ffmpegPath) === child) quarantined.delete(ffmpegPath)
    gone.resolve()
    release()
    if (failure) result.reject(failure)
    else result.resolve({ code })
  }

  const forward = (chunk: Buffer, receive?: (chunk: Buffer) => void) => {
    if (failure || !receive) return
    try {
      receive(chunk)
    } catch (error) {
      stop(error instanceof Error ? error : new Error(String(error)))
    }
  }
  const onPipeError = (error: Error) =>
    stop(new MediaError('音频处理组件通信中断，请重试', 'preparation_unavailable', error))

  child.stdout?.on('data', (chunk: Buffer) => forward(chunk, options.onStdout))
  child.stderr?.on('data', (chunk: Buffer) => forward(chunk, options.onStderr))
  child.stdout?.on('error', onPipeError)
  child.stderr?.on('error', onPipeError)
  child.once('spawn', () => {
    try {
      if (child.pid) (options.lowerPriority ?? belowNormal)(child.pid)
    } catch {
      // The job is only a little less polite then.
    }
  })
  child.on('error', (error) => {
    const started = child.pid !== undefined
    const message =
      (started ? undefined : options.startMessage) ?? '音频处理组件无法启动或停止，请重新启动软件'
    stop(new MediaError(message, 'preparation_unavailable', error))
    // A child that never started has nothing to close.
    if (!started) onClosed(null)
  })
  child.once('close', onClosed)
  signal?.addEventListener('abort', onAbort, { once: true })
  if (signal?.aborted) onAbort()

  return { child, promise: result.promise, cancel }
}
