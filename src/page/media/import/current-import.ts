import type { ImportHost, ImportProgress } from './import-host'
import { copied } from './import-progress'
import { ImportRun } from './import-run'
import { createAudioImportSession } from './import-session'
import { nameFailures } from './name-failures'

/** The window's one place for an import: taken by its beginning, free again when its end is confirmed. */
export interface CurrentImport {
  current(): ImportRun | null
  begin(phase: ImportProgress['phase'], options: { selects: boolean }): ImportRun
  finish(run: ImportRun): Promise<void>
  /** The cancel button of the header. */
  cancel(): Promise<void>
  /** Before the window closes. */
  end(): Promise<void>
}

export function createCurrentImport(host: ImportHost): CurrentImport {
  const { desktop, env } = host
  let current: ImportRun | null = null

  async function finish(run: ImportRun): Promise<void> {
    const { session } = run
    try {
      await session.finish()
    } catch {
      if (run === current) host.notify('导入任务结束状态尚未确认，请再次取消或导出导入记录', 'error')
      return
    }
    if (run !== current) return
    current = null
    host.show({ importBusy: false, importProgress: null })
    if (!session.signal.aborted && run.failures.length > 0) host.notify(nameFailures(run.failures), 'error')
    if (session.signal.aborted && !run.failed) host.notify('已取消导入，已完成的音乐已保留')
  }

  host.scope.add(
    desktop?.ombrixDesktop.onAudioImportProgress((progress) => {
      const run = current
      if (!run || run.session.requestId !== progress.importRequestId || run.counts.checking) return
      run.counts = copied(run.counts, progress, run.ordinal > 0)
      run.show(progress)
    }) ?? (() => {}),
  )

  return {
    current: () => current,
    begin(phase, { selects }) {
      if (host.closing()) throw new Error('正在安全退出，请稍候')
      const session = createAudioImportSession({
        desktop,
        env,
        phase,
        publish(importProgress) {
          if (run === current) host.show({ importProgress })
        },
      })
      const run = new ImportRun(session, env.wallClock(), selects ? host.state().selection : null)
      current = run
      host.show({ importBusy: true, importProgressHidden: false })
      session.update({ phase })
      return run
    },
    finish,
    async cancel() {
      const run = current
      if (!run) return
      try {
        const isSafe = await run.session.cancel()
        if (isSafe && run.session.workFinished) await finish(run)
      } catch {
        host.notify('暂时无法确认取消，请再次确认或在帮助中导出导入记录', 'error')
      }
    },
    async end() {
      const run = current
      if (!run) return
      if (!(await run.session.cancel())) throw new Error('导入仍在安全结束，请稍后再次退出。')
      if (run.session.workFinished) await finish(run)
      await run.session.finished
    },
  }
}
