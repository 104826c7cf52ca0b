import { lstat, readdir, rm, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { StateStorage } from '../storage/state-storage'
import { isLeftOverOf } from '../storage/temporaries'
import { t } from '../text/localization'
import type { ControlFiles } from './control-files'
import { exists, refuseLinks } from './owned-files'
import { isMode, isMoveId, MARKER, recordsOf, type StorageMode, stageName, storeName } from './records'

interface Recovery {
  readonly storage: StateStorage
  readonly controls: ControlFiles
  readonly container: (mode: StorageMode) => string
  /** The store in use. */
  readonly root: string
}

/** Removes what an interrupted copy has left. What can't be recognised as its own stops the start. */
export async function recoverInterruptedMove({
  storage,
  controls,
  container,
  root,
}: Recovery): Promise<void> {
  const transaction = await controls.transaction.read()
  if (!transaction?.id) return
  const { id, mode, source, stage, target } = transaction
  if (!isMoveId(id) || !isMode(mode)) throw new Error(t('工程迁移恢复记录无效，原资料已保留'))
  const base = container(mode)
  if (stage !== join(base, stageName(id)) || target !== join(base, storeName(id))) {
    throw new Error(t('工程迁移恢复路径已变化，请恢复原安装位置后重试'))
  }
  // The move was finished, and only this record is left of it.
  if (root !== target) {
    if (source !== root) throw new Error(t('工程迁移记录与当前资料不一致，已停止自动清理'))
    for (const folder of [stage, target]) {
      if (await exists(folder)) await removeCopy(folder, folder === stage)
    }
  }
  await controls.transaction.write({ id: null })

  async function removeCopy(folder: string, isStage: boolean): Promise<void> {
    await refuseLinks(folder)
    const stored = await storage.readJson(join(folder, MARKER), recordsOf(controls.own).isMarker, {
      backup: false,
    })
    if (stored.state === 'missing') {
      if (!isStage) throw new Error(t('工程迁移目录缺少校验记录，原资料已保留'))
      await removeEmptyStage(folder)
      return
    }
    if (stored.state !== 'valid' || stored.value.id !== id) {
      throw new Error(t('迁移临时目录归属不符，已保留原资料'))
    }
    await rm(folder, { recursive: true })
  }
}

/** The very first write was interrupted: nothing but that write's temporary file may lie there. */
async function removeEmptyStage(stage: string): Promise<void> {
  const names = await readdir(stage)
  for (const name of names) {
    const facts = await lstat(join(stage, name))
    if (!facts.isFile() || !isLeftOverOf(MARKER, name)) {
      throw new Error(t('工程临时目录含有未识别文件，原资料已保留'))
    }
  }
  for (const name of names) await rm(join(stage, name))
  await rmdir(stage)
}
