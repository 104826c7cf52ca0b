import type { DesktopHost, ShownProgress } from '../host/host'
import type { StateStorage } from '../storage/state-storage'
import { queryFreeSpace } from '../system/disk-budget'
import { t } from '../text/localization'
import type { MoveProgress } from './move'
import { ProjectStorage } from './project-storage'

const TEXTS: Record<MoveProgress['phase'], string> = {
  preparing: '正在检查工程资料',
  copy: '正在迁移工程文件',
  verify: '正在校验迁移文件，原工程资料仍保留',
  canceled: '已取消迁移，正在打开原工程',
  committing: '迁移校验完成，正在提交新存储位置',
  complete: '迁移校验完成，正在打开播放器',
}

interface Surroundings {
  readonly host: DesktopHost
  readonly storage: StateStorage
  readonly userFolder: string
  /** The data folder is another one than the user's own. */
  readonly isolated: boolean
}

/** Before anything reads the project: finds it, and carries out a move that waits, in view of the operator. */
export async function findProject({
  host,
  storage,
  userFolder,
  isolated,
}: Surroundings): Promise<ProjectStorage> {
  const { info, dialogs } = host
  let shown: ShownProgress | undefined
  const project: ProjectStorage = new ProjectStorage({
    storage,
    userFolder,
    installFolder: info.applicationFolder,
    available: info.platform === 'win32' && info.packaged && !isolated,
    freeSpace: queryFreeSpace,
    onProgress({ phase, done, total, cancellable }) {
      const text = t(TEXTS[phase])
      shown ??= dialogs.progress({
        title: t('正在迁移工程文件'),
        text,
        cancel: t('取消迁移'),
        onCancel: () => void project.cancelMove(),
      })
      shown.update({ text, part: total > 0 ? done / total : 0, cancellable })
    },
  })
  try {
    if (project.mayMove) await host.app.ready()
    await project.initialize()
  } finally {
    await shown?.close()
  }
  if (project.lastError) {
    await dialogs.message({
      kind: 'warning',
      title: t('工程迁移未完成'),
      message: t('已保留原存储位置，现有资料可继续使用。'),
      detail: t(project.lastError),
      buttons: [t('知道了')],
    })
  }
  return project
}
