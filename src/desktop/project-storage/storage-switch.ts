import type { StorageRestartFailure } from '#shared/packages/project-storage'
import { thrownText } from '#shared/text/failure-text'
import type { DesktopContext } from '../context'
import { t } from '../text/localization'
import type { CloseReason } from '../windows/close-handshake'
import type { ProjectStorage } from './project-storage'
import type { StorageMode } from './records'
import type { ProjectRestartGate } from './restart-gate'

const RETIRE_AFTER_MS = 2500
const RETIRE_AGAIN_MS = 30_000
const LOG = '工程迁移准备失败'

const MESSAGES: Record<StorageRestartFailure['stage'], string> = {
  save: '最新修改尚未保存，软件将保持打开。',
  prepare: '工程已保存，但存储位置切换未完成。软件将保持打开，原数据未移动。',
  restart: '工程已保存，但存储位置切换未完成。软件将保持打开，原数据未移动。',
}

type Context = Pick<
  DesktopContext,
  'host' | 'log' | 'media' | 'emit' | 'mainWindow' | 'displayBlocker' | 'closing'
>

interface Switch {
  readonly context: Context
  readonly storage: ProjectStorage
  readonly gate: ProjectRestartGate
}

/** Carries a wish for another storage place from the page to the restart, and takes it back when that fails. */
export class StorageSwitch {
  readonly #options: Switch
  #mode: StorageMode | null = null
  #stage: StorageRestartFailure['stage'] = 'save'
  #retiring = false

  constructor(options: Switch) {
    this.#options = options
  }

  /** Answers once the window has been asked to close; what comes of it, the page hears as an event. */
  request(enabled: unknown): { ok: true } {
    const { context, storage, gate } = this.#options
    const { supported, enabled: already } = storage.status()
    if (typeof enabled !== 'boolean' || !supported)
      throw new Error(t('此选项仅适用于已安装的 Windows 播放器'))
    if (this.#mode) throw new Error(t('正在准备迁移，请稍候'))
    if (enabled === already) return { ok: true }
    if (this.#showGoesOn()) {
      throw new Error(t('请先停止播放、关闭多机同步并等待导入或导出完成，再切换存储位置'))
    }
    if (gate.criticalBusy) throw new Error(t('正在准备迁移，请稍候'))
    this.#mode = enabled ? 'install' : 'default'
    this.#stage = 'save'
    gate.begin()
    context.emit('ombrixDesktop.onProjectStoragePrepareRestart', undefined)
    context.host.app.quit()
    return { ok: true }
  }

  #showGoesOn(): boolean {
    const { media, displayBlocker } = this.#options.context
    return displayBlocker !== null || media.busy.some((isBusy) => isBusy())
  }

  /** Why the window closes now; null for an ordinary close. */
  closeReason(): CloseReason | null {
    const mode = this.#mode
    if (!mode) return null
    const { context, storage, gate } = this.#options
    return {
      confirm: false,
      failure: { title: '工程目录切换未完成', message: MESSAGES.save, log: LOG },
      ending: () => gate.flush(),
      prepare: async () => {
        if (this.#showGoesOn() || gate.criticalBusy) throw new Error(t('正在准备迁移，请稍候'))
        this.#stage = 'prepare'
        await storage.prepare(mode)
      },
      leave: () => {
        this.#stage = 'restart'
        context.host.app.relaunchAfterQuit()
      },
      undo: (error) => this.#undo(error),
    }
  }

  /** The program stays open on the old store, with all work allowed again. */
  async #undo(error: unknown): Promise<{ message: string; detail: string }> {
    const { context, storage, gate } = this.#options
    const failures = [error]
    const stage = this.#stage
    let message = MESSAGES[stage]
    try {
      await storage.cancelPrepared()
    } catch (failure) {
      failures.push(failure)
      message = '迁移请求未能完全撤销，原工程仍在原位置。请检查磁盘权限，关闭并重新打开播放器后再操作。'
      context.log(t(LOG), failure)
    }
    this.#mode = null
    gate.cancel()
    const words = failures.map((failure) => t(thrownText(failure)))
    const detail = words.filter(Boolean).join('\n') || t('请检查磁盘空间或权限后再次关闭。')
    context.emit('ombrixDesktop.onProjectStorageRestartFailed', { stage, message: t(message), detail })
    return { message, detail }
  }

  /** The page has shown the library out of its new place: the old copy may go, whenever nothing else matters. */
  confirmStartup(libraryLoaded: boolean): { ok: boolean } {
    if (!libraryLoaded) return { ok: false }
    if (!this.#retiring && this.#options.storage.hasOldCopy) {
      this.#retiring = true
      this.#retireAfter(RETIRE_AFTER_MS)
    }
    return { ok: true }
  }

  #retireAfter(ms: number): void {
    const { context, storage, gate } = this.#options
    const isIdle = () => !!context.mainWindow && !context.closing && !gate.active && !this.#showGoesOn()
    const retire = async () => {
      if (!context.mainWindow) return
      try {
        if (!(await storage.retireOldCopy(isIdle))) this.#retireAfter(RETIRE_AGAIN_MS)
      } catch (error) {
        context.log(t('旧工程副本暂未清理，下次启动将重试'), error)
      }
    }
    setTimeout(retire, ms).unref()
  }
}
