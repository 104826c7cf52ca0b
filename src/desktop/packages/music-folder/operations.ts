import { isRecord } from '#shared/values'
import type { Operations } from '../../bridge/gate'
import type { DesktopContext } from '../../context'
import { queuedImportWork } from '../../jobs/queued-work'
import { t } from '../../text/localization'
import { requireProjects } from '../export/operations'
import { showPackageReporter } from '../transfers/progress'
import type { TransferTasks } from '../transfers/transfer-tasks'
import { collectMusicExportRequests } from './plan'
import { writeMusicFolder } from './write-folder'

/** Writes the music of shows into a folder, for whoever has no player. */
export function musicFolderOperations(
  { host, foreign, media }: Pick<DesktopContext, 'host' | 'foreign' | 'media'>,
  transfers: TransferTasks,
): Operations {
  let exporting = false
  let pinned: readonly string[] = []
  media.pins.push(() => pinned)
  return {
    'ombrixDesktop.exportMusicFolder': (window, given, options) =>
      transfers.run(window.page, options?.transferId, 'music-export', async (task) => {
        if (exporting) throw new Error(t('正在导出音乐文件夹，请稍候'))
        exporting = true
        try {
          const projects = requireProjects(given)
          if (!isRecord(options) || typeof options.folderName !== 'string') {
            throw new Error(t('演出导出设置无效'))
          }
          const requests = collectMusicExportRequests(projects, media.store.files)
          // Before the first wait: nothing of it may be cleared away while the operator chooses a place.
          pinned = requests.map(({ mediaId }) => mediaId)
          const { signal } = task
          await queuedImportWork(media.store.queue, async () => {}, signal)
          task.check()
          const [parent] = await host.dialogs.open({
            parent: window,
            title: t('选择音乐文件夹的保存位置'),
            button: t('选择保存位置'),
            kind: 'folders',
            signal,
          })
          task.check()
          if (!parent) return { canceled: true }
          const fileCount = await writeMusicFolder({
            foreign,
            parent,
            folderName: options.folderName,
            requests,
            resolve: (id) => media.resolve(id),
            isPlaying: media.sounding.get,
            signal,
            onProgress: showPackageReporter({
              window,
              operation: 'export',
              task,
              sounding: media.sounding.get,
            }),
            onCommit: task.commit,
          })
          return { canceled: false, fileCount }
        } finally {
          pinned = []
          exporting = false
        }
      }),
  }
}
