import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { open, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { thrownText } from '#shared/text/failure-text'
import { errorCode, isMissing, renameFresh } from '../storage/files'
import { HEADER_BYTES } from './capture/header'
import { readCapture } from './capture/read-capture'
import { summarizeCapture } from './capture/summary'
import { describeDraft, holdsSound, removeDraft } from './drafts'
import { finite, followRecorder, type RecorderNews } from './recorder-program'
import { DRAFT, type RecordingTake, statusOf } from './take'
import type { RecordingGuard } from './windows/guard'

const LEAST_FREE_BYTES = 256 * 1024 * 1024
/** Quieter than this nobody hears anything. */
const SILENCE = 0.00001
const INTERRUPTED = '录音写入中断，已保留录到的部分'
const WHOLE_OUTPUT =
  '这台电脑无法排除本播放器的声音，已改为录制整个输出。开始演出播放时，将自动保留已录片段。'

export interface CaptureTiming {
  /** Until the recorder must have begun, after a stop must have ended, and until it is killed. */
  startMs: number
  stopMs: number
  graceMs: number
  diskCheckMs: number
}

export interface CaptureRunOptions {
  take: RecordingTake
  drafts: string
  timing: CaptureTiming
  /** A guarded recording holds the show's own sound too. */
  launch: (path: string, guarded: boolean) => ChildProcess
  requireSpace: (folder: string, bytes: number) => Promise<void>
  /** The show's sound has to wait for this recording, which is guarded; called once it needn't. */
  release?: () => void
  /** Guards the recording when it turns out that it can't be made without the show's own sound. */
  guard?: RecordingGuard['start']
  changed: () => void
}

/** The recorder of one take, from its start to its confirmed end. */
export class CaptureRun {
  /** Resolves once the take can be used, or says why not. */
  readonly done: Promise<void>
  /** Resolves once the recorder runs, or is known not to. */
  launched: Promise<unknown>
  /** The show wanted to play. */
  yielded = false
  #resolveDone = () => {}
  readonly #raw: string
  readonly #timers = new Set<NodeJS.Timeout>()
  #child: ChildProcess | null = null
  #complaints = () => ''
  #finished: Extract<RecorderNews, { event: 'finished' }> | null = null
  #failure: string | null = null
  /** The recorder said that it can't even begin. */
  #refused = false
  #diskFull = false
  #guarded = false
  #release: (() => void) | undefined
  #checkpoint: Promise<void> | null = null
  #terminated = false
  #over = false

  constructor(private readonly options: CaptureRunOptions) {
    this.#raw = join(options.take.folder, DRAFT.raw)
    this.done = new Promise((resolve) => {
      this.#resolveDone = resolve
    })
    this.launched = this.done
    this.#start(options.release)
  }

  #start(release?: () => void): void {
    const { take, timing, launch } = this.options
    this.#release = release
    this.#guarded = release !== undefined
    try {
      this.#child = launch(this.#guarded ? this.#raw : take.file, this.#guarded)
    } catch {
      this.#failure = '录音组件启动失败'
      void this.#end(null)
      return
    }
    const child = this.#child
    child.on('error', () => {
      // A running recorder that couldn't be killed is still followed.
      if (child.pid !== undefined) return
      this.#failure ??= '录音组件启动失败'
      void this.#end(null)
    })
    this.launched = Promise.race([once(child, 'spawn').catch(() => this.done), this.done])
    child.once('close', (code) => void this.#end(code))
    this.#complaints = followRecorder(child, (news) => this.#hear(news))
    this.#after(timing.startMs, () => {
      if (take.state === 'starting') this.#terminate('未能启动录音，请确认已允许系统音频录制')
    })
  }

  #after(ms: number, run: () => void): void {
    const timer = setTimeout(run, ms)
    this.#timers.add(timer)
  }

  #clearTimers(): void {
    for (const timer of this.#timers) clearTimeout(timer)
    this.#timers.clear()
  }

  #hear(news: RecorderNews): void {
    const { take, timing, changed } = this.options
    if (this.#over) return
    switch (news.event) {
      case 'started': {
        if (take.state !== 'starting') return
        const { event: _, ...facts } = news
        if (!this.#terminated) this.#clearTimers()
        Object.assign(take, { state: 'recording', ...facts })
        this.#watchDisk(timing.diskCheckMs)
        changed()
        return
      }
      case 'meter': {
        if (take.state !== 'recording') return
        if (this.#guarded && take.seconds === 0 && news.seconds > 0) void this.#takeCheckpoint()
        const { event: _, ...level } = news
        Object.assign(take, level)
        changed()
        return
      }
      case 'capture-stopped':
        this.#releaseSound()
        return
      case 'finished':
        this.#finished = news
        return
      case 'failure':
        this.#failure = news.message || this.#failure
        this.#refused = take.state === 'starting'
    }
  }

  #releaseSound(): void {
    this.#release?.()
    this.#release = undefined
  }

  #watchDisk(everyMs: number): void {
    const { take, requireSpace } = this.options
    this.#after(everyMs, async () => {
      await this.#takeCheckpoint()
      try {
        await requireSpace(take.folder, LEAST_FREE_BYTES)
        if (take.state === 'recording') this.#watchDisk(everyMs)
      } catch (error) {
        if (this.#over || take.state !== 'recording') return
        this.#diskFull = errorCode(error) === 'ENOSPC'
        this.#failure = this.#diskFull ? '磁盘空间不足' : '无法检查录音磁盘状态'
        take.message = this.#failure
        this.stop()
      }
    })
  }

  /** Writes down how much of a guarded recording is known to hold nothing of the show. */
  #takeCheckpoint(): Promise<void> {
    if (!this.#guarded) return Promise.resolve()
    const checkpoint = async () => {
      const { size } = await stat(this.#raw)
      if (size <= HEADER_BYTES) return
      const file = join(this.options.take.folder, DRAFT.safeBytes)
      await writeFile(`${file}.pending`, String(size), { mode: 0o600 })
      await renameFresh(`${file}.pending`, file)
    }
    this.#checkpoint ??= checkpoint()
      .catch(() => {})
      .finally(() => {
        this.#checkpoint = null
      })
    return this.#checkpoint
  }

  /** Asks the recorder to complete its file. */
  stop(): void {
    const { take, timing, changed } = this.options
    if (this.#over || take.state === 'stopping') return
    take.state = 'stopping'
    this.#child?.stdin?.end('stop\n')
    // One that was told to end is on its way out, or will be killed.
    if (!this.#terminated) {
      this.#clearTimers()
      this.#after(timing.stopMs, () => this.#terminate('停止录音超时，请重试'))
    }
    changed()
  }

  #terminate(why: string): void {
    if (this.#terminated || this.#over) return
    this.#terminated = true
    this.#failure ??= why
    const { graceMs } = this.options.timing
    this.#child?.kill('SIGTERM')
    this.#after(graceMs, () => {
      this.#child?.kill('SIGKILL')
      this.#after(graceMs, () => void this.#abandon())
    })
  }

  /** The recorder hangs in the system, and nobody waits for it any longer. */
  async #abandon(): Promise<void> {
    const { take, changed } = this.options
    this.#over = true
    take.unconfirmed = true
    this.#clearTimers()
    await this.#checkpoint
    await this.#takeCheckpoint()
    // It may have ended meanwhile, and then its take is finished already.
    if (!take.unconfirmed) return
    take.retained = this.#guarded && (await holdsSound(this.#raw))
    Object.assign(take, {
      state: 'failed',
      message: '录音进程尚未确认退出，草稿已保留供重新打开时恢复',
    })
    changed()
    this.#resolveDone()
  }

  async #end(code: number | null): Promise<void> {
    const { take, changed, guard } = this.options
    this.#releaseSound()
    if (this.#over && !take.unconfirmed) return
    if (guard && this.#refused && !this.#guarded && take.state === 'starting') {
      return this.#startGuarded(guard)
    }
    const late = take.unconfirmed
    this.#over = true
    take.unconfirmed = false
    this.#clearTimers()
    if (late && this.#guarded) {
      take.message = take.retained
        ? '录音组件已退出。可重新打开软件恢复片段，或清除草稿。'
        : '录音组件已退出，可以重新录音。'
    } else {
      take.state = 'stopping'
      await this.#complete(code, late)
    }
    changed()
    this.#resolveDone()
  }

  /** The same take once more, with everything that its output plays. */
  async #startGuarded(guard: RecordingGuard['start']): Promise<void> {
    const { take, changed } = this.options
    this.#clearTimers()
    this.#refused = false
    this.#failure = null
    try {
      await guard(async (release) => {
        take.message = WHOLE_OUTPUT
        changed()
        this.#start(release)
        await this.launched
        return statusOf(take)
      })
    } catch (error) {
      this.#failure = thrownText(error)
      await this.#end(null)
    }
  }

  /** Makes the take out of whatever the recorder has left. */
  async #complete(code: number | null, late: boolean): Promise<void> {
    const { take, drafts } = this.options
    try {
      if (this.#guarded) {
        await this.#checkpoint
        await renameFresh(this.#raw, take.file)
        await rm(join(take.folder, DRAFT.safeBytes), { force: true }).catch(() => {})
      }
      const file = await open(take.file, 'r+')
      try {
        const { frames, rate, channels } = await readCapture(file, true)
        const { peak, waveform } = this.#finished ?? (await summarizeCapture(file, { frames, channels }))
        Object.assign(take, {
          seconds: frames / rate,
          rate,
          channels,
          peak: finite(peak, 64),
          waveform: waveform.map((value) => finite(value, 4)),
          tail: [],
        })
      } finally {
        await file.close()
      }
      // A recorder that the disk has stopped only knows that it was cut off.
      if (code !== 0) this.#diskFull ||= await this.#lacksSpace()
      take.message = late ? INTERRUPTED : this.#notice(code, take.peak)
      await describeDraft(take).catch(() => {
        take.message ??= '录音已完成，请在退出软件前加入演出'
      })
      take.state = 'ready'
    } catch (error) {
      const own = isMissing(error) || !(error instanceof Error) ? '' : error.message
      take.message = late
        ? '录音组件已退出，可以重新录音。'
        : this.#failure || this.#complaints() || own || '录音提前结束，请检查录音权限和输出通道'
      const kept = (await holdsSound(take.file)) || (this.#guarded && (await holdsSound(this.#raw)))
      if (!kept) await removeDraft(drafts, take).catch(() => {})
      take.state = 'failed'
    }
  }

  #lacksSpace(): Promise<boolean> {
    const { take, requireSpace } = this.options
    return requireSpace(take.folder, LEAST_FREE_BYTES).then(
      () => false,
      (error) => errorCode(error) === 'ENOSPC',
    )
  }

  #notice(code: number | null, peak: number): string | undefined {
    const finished = this.#finished
    if (this.#diskFull) return '磁盘空间不足，已停止录音并保留片段'
    if (finished?.full) return '已达单个 WAV 文件的容量上限，已保留录音'
    if (code !== 0 || this.#failure || !finished || finished.interrupted) return INTERRUPTED
    if (this.yielded) return '演出播放已优先，已录片段可继续剪辑。'
    if (peak < SILENCE) return '本次录音几乎无声音。请检查选择的输出和系统录音权限。'
    return undefined
  }
}
