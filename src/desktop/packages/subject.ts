import { join } from 'node:path'
import type { DesktopContext } from '../context'
import type { Subject } from '../subject'
import { t } from '../text/localization'
import { exportOperations } from './export/operations'
import { ShowTempCleanup } from './format/scratch-folders'
import { importOperations } from './import/operations'
import { ShowPreviewStore } from './import/previews'
import { musicFolderOperations } from './music-folder/operations'
import { TransferTasks } from './transfers/transfer-tasks'

const RECOVER_AFTER_MS = 5000
const CLOSE_LIMIT_MS = 30_000

export function packagesSubject(context: DesktopContext): Subject {
  const { folders, media, log } = context
  const transfers = new TransferTasks()
  const previews = new ShowPreviewStore()
  // It stays in this folder when the project data moves.
  const scratch = new ShowTempCleanup(join(folders.user, 'show-package-temp'))
  media.busy.push(() => transfers.active)
  media.sounding.subscribe(() => transfers.refreshProgress())

  const isBusy = () => media.busy.some((isBusy) => isBusy()) || context.closing || context.restartGate.active
  const recover = () =>
    scratch.recover({ isBusy, onError: (error) => log(t('清理上次演出包临时文件失败'), error) })

  return {
    start: [{ run: () => void setTimeout(recover, RECOVER_AFTER_MS).unref() }],
    operations: {
      ...exportOperations(context, transfers),
      ...musicFolderOperations(context, transfers),
      ...importOperations(context, { transfers, previews, scratch }),
      'ombrixDesktop.cancelTransfer': ({ page }, transferId) => transfers.cancel(page, transferId),
    },
    pageEndings: [
      {
        on: ['closed', 'documentStart', 'pageGone'],
        run: async (page) => {
          await transfers.end(CLOSE_LIMIT_MS, page)
          await previews.cancelOwner(page)
        },
        failure: '结束导入或导出失败',
      },
    ],
    closing: { endings: [() => transfers.end(CLOSE_LIMIT_MS)], busy: [() => transfers.active] },
    quit: {
      holds: [
        {
          busy: () => transfers.active,
          finish: () => transfers.end(CLOSE_LIMIT_MS),
          failure: '结束导入或导出失败',
        },
      ],
      steps: [{ run: () => previews.disposeSync() }, { run: () => scratch.disposeSync() }],
    },
  }
}
