/*
 * Connects the page with the playback diagnostics. One operation hands over a batch of events
 * together with the id of the page, the other saves a report where the user chooses.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { PROGRAM_NAME } from '#shared/text/product'
import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'
import { t } from '../text/localization'

export function diagnosticsOperations({
  host,
  diagnostics,
}: Pick<DesktopContext, 'host' | 'diagnostics'>): Operations {
  // Shared by all export calls, so that only one save dialog is open at a time.
  let exporting = false
  return {
    'ombrixDesktop.recordPlaybackDiagnostics': (window, payload) => diagnostics.receive(window.page, payload),
    'ombrixDesktop.exportPlaybackDiagnostics': async (window, payload) => {
      // A second request during an export is answered as if the user had cancelled it.
      if (exporting) return { canceled: true }
      exporting = true
      try {
        // Colons are not allowed in Windows file names: 03:04:05.678Z becomes 03-04-05-678Z.
        const time = new Date().toISOString().replace(/[:.]/g, '-')
        const path = await host.dialogs.save({
          parent: window,
          title: t('导出诊断记录'),
          defaultPath: join(host.path('desktop'), `${PROGRAM_NAME}-diagnostics-${time}.json`),
          filters: [{ name: 'JSON', extensions: ['json'] }],
        })
        if (!path) return { canceled: true }
        // The mode lets only the owner read a newly created file; a file that is overwritten keeps
        // the mode it had.
        await writeFile(path, diagnostics.report(payload?.events), { mode: 0o600 })
        return { canceled: false }
      } finally {
        // Also reached after a cancelled dialog or a failed write, which would otherwise block
        // later exports.
        exporting = false
      }
    },
  }
}
