/*
 * Exports two kinds of diagnostic records and tells how each export ended. The hook holds the
 * state, and the components only draw what it returns. Each export has its own status, so both can
 * run side by side.
 */
import { useState } from 'react'
import { Button } from '../../controls/button'
import { exportPlaybackDiagnostics } from '../../diagnostics/diagnostics'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'

const RUNNING = '正在导出…'

/**
 * The status is a source text that doubles as the running flag: while it equals RUNNING, the
 * button is busy.
 */
interface Export {
  /** A source text about the last export; empty when there is nothing to say. */
  status: string
  run: () => void
}

/**
 * What write resolves to becomes the status as it is, so '' clears the line after a cancelled
 * export. A rejection shows the failed text instead.
 */
function useExport(write: () => Promise<string>, failed: string): Export {
  const [status, setStatus] = useState('')
  return {
    status,
    run() {
      // A second call during an export is dropped, so that two don't write at once.
      if (status === RUNNING) return
      setStatus(RUNNING)
      write().then(setStatus, () => setStatus(failed))
    },
  }
}

/** Belongs to the whole function menu, so that an export goes on while another tab is looked at. */
export function useDiagnosticExports() {
  const { desktop } = usePlayer()
  const playback = useExport(async () => {
    const { canceled } = await exportPlaybackDiagnostics()
    return canceled ? '' : '诊断记录已导出'
  }, '导出失败，请重试')
  const imports = useExport(async () => {
    // The assertion holds because imports is handed out below only when desktop exists.
    const answer = await desktop!.ombrixDesktop.exportAudioImportDiagnostics()
    if (!answer.canceled) return '导入耗时记录已导出，可发送给开发者排查'
    return answer.empty ? '本次运行暂无导入记录' : ''
  }, '导出导入记录失败，请重试')
  return { playback, imports: desktop ? imports : null }
}

export type DiagnosticExports = ReturnType<typeof useDiagnosticExports>

export function Diagnostics({ exports: { playback, imports } }: { exports: DiagnosticExports }) {
  return (
    <section>
      <h2>{t('问题诊断')}</h2>
      <ExportLine
        {...playback}
        text="播放或界面出现问题时，可导出这台电脑最近的运行记录，帮助定位原因。记录不含音频文件，也不含客户资料。"
        label="导出诊断记录"
      />
      {imports && (
        <ExportLine
          {...imports}
          text="导入较慢或检查异常时，可导出本次运行中的音频导入耗时记录，帮助排查原因。"
          label="导出导入记录"
        />
      )}
    </section>
  )
}

function ExportLine({ text, label, status, run }: Export & { text: string; label: string }) {
  const running = status === RUNNING
  return (
    <div className="export-line">
      <p className="soft">{t(text)}</p>
      <div className="row">
        <Button busy={running} disabled={running} onClick={run}>
          {t(label)}
        </Button>
        {status && <span role="status">{t(status)}</span>}
      </div>
    </div>
  )
}
