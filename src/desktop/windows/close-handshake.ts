import { randomUUID } from 'node:crypto'
import { cutText } from '#shared/text/cut'
import type { Operations } from '../bridge/gate'
import type { Preventable } from '../host/events'
import type { DesktopHost, HostWindow, PageId } from '../host/host'
import type { Log } from '../storage/state-storage'
import { t } from '../text/localization'

const PAGE_LIMIT_MS = 30_000
const MAX_ROUNDS = 8

/** Why the window closes, and what the operator reads when it can't. */
export interface CloseReason {
  /** The operator is asked first. */
  confirm: boolean
  failure: { title: string; message: string; log: string }
  /** Ends beside everything else that a close asks to end. */
  ending?(): Promise<unknown>
  /** Runs when all is written. The page goes on meanwhile, so one more round of saving follows. */
  prepare?(): Promise<void>
  /** Runs right before the window goes, without a wait in between. */
  leave?(): void
  /** The window stays: takes everything back, and says what the operator reads. */
  undo?(error: unknown): Promise<{ message: string; detail: string }>
}

export const exit: CloseReason = {
  confirm: true,
  failure: {
    title: '项目尚未保存，已取消关闭',
    message: '最新修改尚未保存，软件将保持打开。',
    log: '关闭前保存项目失败',
  },
}

/** Something that writes in its own time. A serial queue is one. */
export interface Drainable {
  readonly idle: boolean
  /** Waits for what is waiting at this moment. */
  drain(reason: CloseReason): Promise<unknown>
}

/** What a close has to wait for, each list in its order. */
export interface CloseSteps {
  /** Asked to end once, while the page saves; a wait with a limit rejects when its time is over. */
  endings: readonly ((closing: { window: HostWindow; reason: CloseReason }) => Promise<unknown>)[]
  queues: readonly Drainable[]
  /** Work that no wait covers and that must not be cut off. */
  busy: readonly (() => boolean)[]
}

export interface CloseHandshakeOptions {
  host: Pick<DesktopHost, 'app' | 'dialogs'>
  log: Log
  steps(): CloseSteps
  reason(): CloseReason
  confirm(window: HostWindow): Promise<boolean>
  /** Tells the page to save; its answer comes back with this identifier. */
  askPage(window: HostWindow, requestId: string): void
  /** While true, the gate refuses new work that the close would have to wait for. */
  setClosing(closing: boolean): void
  mainWindow(): HostWindow | null
  timer?: (ms: number, run: () => void) => () => void
}

interface WaitingPage {
  page: PageId
  stopTimer(): void
  resolve(): void
  reject(error: Error): void
}

/** The one way out of the program: nothing closes before the operator agreed and everything is written. */
export class CloseHandshake {
  readonly #options: CloseHandshakeOptions
  readonly #waiting = new Map<string, WaitingPage>()
  /** Pages with nothing to save: not seen yet, or their process has ended with all that they had not sent. */
  readonly #absent = new Set<PageId>()
  /** The close under way was started by a quit. */
  #quitRequested = false
  /** The handshake has agreed to a quit; the next one passes. */
  #quitAfterFlush = false
  /** Nobody is there to answer: the session ends, and what is not written by then is lost. */
  #unattended = false
  /** What the page can't save, by its newest answer. */
  #lost = ''
  /** Answers the open question in the operator's place. */
  #agree = () => {}

  constructor(options: CloseHandshakeOptions) {
    this.#options = options
  }

  readonly handleBeforeQuit = (quit: Preventable): void => {
    const window = this.#options.mainWindow()
    if (this.#quitAfterFlush || !window || window.destroyed) return
    quit.prevent()
    this.#quitRequested = true
    window.close()
  }

  /** The quit that follows asks nobody. */
  readonly handleSessionEnd = (): void => {
    this.#unattended = true
    this.#agree()
  }

  installClosePersistence(window: HostWindow): void {
    this.#absent.add(window.page)
    let approved = false
    let pending = false
    const stay = () => {
      pending = false
      this.#quitRequested = false
      this.#unattended = false
    }
    const close = async () => {
      const reason = this.#options.reason()
      try {
        if (reason.confirm && !(await this.#isAgreed(() => this.#options.confirm(window)))) return stay()
      } catch (error) {
        this.#options.log(t('无法显示退出确认'), error)
        return stay()
      }
      if (window.destroyed) return stay()
      try {
        this.#options.setClosing(true)
        let written = await this.#flush(window, reason)
        if (written && this.#lost) {
          if (!(await this.#isAgreed(() => this.#mayLose(window)))) {
            stay()
            this.#options.setClosing(false)
            await reason.undo?.(new Error(this.#lost))
            return
          }
          written = await this.#flush(window, reason)
        }
        if (written && reason.prepare) {
          await reason.prepare()
          written = await this.#flush(window, reason)
        }
        if (!written) return stay()
        reason.leave?.()
        approved = true
        if (this.#quitRequested) {
          this.#quitAfterFlush = true
          this.#options.host.app.quit()
        } else {
          window.close()
        }
      } catch (error) {
        stay()
        this.#options.setClosing(false)
        await this.#explain(window, reason, error)
      }
    }
    window.on('close', (request) => {
      if (approved) return
      request.prevent()
      if (pending) return
      pending = true
      void close()
    })
    window.on('pageGone', () => {
      this.#absent.add(window.page)
      this.#settlePage(window.page, null)
    })
    for (const present of ['readyToShow', 'loaded'] as const) {
      window.on(present, () => this.#absent.delete(window.page))
    }
    window.on('closed', () => {
      this.#options.setClosing(false)
      this.#settlePage(window.page, new Error(t('窗口已关闭')))
    })
  }

  #isAgreed(ask: () => Promise<boolean>): Promise<boolean> {
    return new Promise((resolve, reject) => {
      this.#agree = () => resolve(true)
      if (this.#unattended) resolve(true)
      else ask().then(resolve, reject)
    })
  }

  async #mayLose(parent: HostWindow): Promise<boolean> {
    const pressed = await this.#options.host.dialogs.message({
      parent,
      kind: 'warning',
      title: t('部分设置未能保存'),
      message: t('演出已保存，退出会丢失以下设置的修改。'),
      detail: this.#lost,
      buttons: [t('返回软件'), t('仍然退出')],
      cancel: 0,
    })
    return pressed === 1
  }

  /** Asks the page to save; resolves when it reports success. */
  async requestCloseFlush(window: HostWindow): Promise<void> {
    if (this.#absent.has(window.page)) return
    const requestId = randomUUID()
    return new Promise((resolve, reject) => {
      const timer = this.#options.timer ?? defaultTimer
      const stopTimer = timer(PAGE_LIMIT_MS, () => {
        this.#settle(requestId, new Error(t('等待项目保存超时，请稍后重新关闭软件')))
      })
      this.#waiting.set(requestId, { page: window.page, stopTimer, resolve, reject })
      try {
        this.#options.askPage(window, requestId)
      } catch (error) {
        this.#settle(requestId, error as Error)
      }
    })
  }

  /** The page's answer. Late, unknown and foreign ones settle nothing. */
  readonly acceptAnswer = (page: PageId, requestId: unknown, result: unknown): { accepted: boolean } => {
    const waiting = typeof requestId === 'string' ? this.#waiting.get(requestId) : undefined
    if (waiting?.page !== page) return { accepted: false }
    const { ok, message, lost } = (result ?? {}) as Record<string, unknown>
    this.#lost = typeof lost === 'string' ? cutText(lost, 2000) : ''
    const failure = typeof message === 'string' ? cutText(message, 2000) : t('最新修改未能保存')
    this.#settle(requestId as string, ok === true ? null : new Error(failure))
    return { accepted: true }
  }

  readonly operations: Operations = {
    'relays.closeFlushed': ({ page }, requestId, result) => this.acceptAnswer(page, requestId, result),
  }

  #settlePage(page: PageId, failure: Error | null): void {
    for (const [requestId, waiting] of this.#waiting) {
      if (waiting.page === page) this.#settle(requestId, failure)
    }
  }

  #settle(requestId: string, failure: Error | null): void {
    const waiting = this.#waiting.get(requestId)
    if (!waiting) return
    this.#waiting.delete(requestId)
    waiting.stopTimer()
    if (failure) waiting.reject(failure)
    else waiting.resolve()
  }

  /**
   * Saves in rounds, because the page stays usable: whatever outlasted the page's answer may have
   * changed something since. True when all is written, false when the window has gone meanwhile.
   */
  async #flush(window: HostWindow, reason: CloseReason): Promise<boolean> {
    this.#lost = ''
    const { queues, busy, ...steps } = this.#options.steps()
    const endings = reason.ending ? [...steps.endings, withLimit(reason.ending)] : steps.endings
    let unfinished = endings.length
    const ended = Promise.all(
      endings.map(async (end) => {
        await end({ window, reason })
        unfinished -= 1
      }),
    )
    for (let round = 1; round <= MAX_ROUNDS; round += 1) {
      let waited = false
      const saved = this.requestCloseFlush(window).then(() => {
        waited = unfinished > 0
      })
      await Promise.all([saved, ended])
      for (const queue of queues) {
        if (queue.idle) continue
        waited = true
        await queue.drain(reason)
      }
      if (window.destroyed) return false
      if (waited) continue
      // Nothing is awaited between the last look at the queues and the answer, so nothing can slip in.
      if (busy.some((isBusy) => isBusy())) throw new Error(t('正在结束导入或导出，请稍后再关闭'))
      return true
    }
    throw new Error(t('演出仍在更新，请稍后再关闭'))
  }

  async #explain(window: HostWindow, reason: CloseReason, error: unknown): Promise<void> {
    const { host, log } = this.#options
    const { title, log: entry } = reason.failure
    log(t(entry), error)
    // The page words its failures in Chinese, whatever its language.
    const { message, detail } = (await reason.undo?.(error)) ?? {
      message: reason.failure.message,
      detail: t((error instanceof Error && error.message) || String(error ?? '')),
    }
    if (window.destroyed) return
    await host.dialogs
      .message({
        parent: window,
        kind: 'error',
        title: t(title),
        message: t(message),
        detail: detail || t('请检查磁盘空间或权限后再次关闭。'),
        buttons: [t('返回软件')],
      })
      .catch((failure) => log(t(title), failure))
  }
}

function defaultTimer(ms: number, run: () => void): () => void {
  const timer = setTimeout(run, ms)
  return () => clearTimeout(timer)
}

/** Work that never ends keeps no window for ever. */
const withLimit = (end: () => Promise<unknown>) => () =>
  new Promise<unknown>((resolve, reject) => {
    const stopTimer = defaultTimer(PAGE_LIMIT_MS, () =>
      reject(new Error(t('正在结束导入或导出，请稍后再关闭'))),
    )
    end().then(resolve, reject).finally(stopTimer)
  })
