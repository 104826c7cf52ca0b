import { lstat, readdir, rm, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { endAudioWriters, OWNER_MARKER } from '../../jobs/work-folders'
import { isMissing } from '../../storage/files'
import type { Log } from '../../storage/state-storage'

const UUID = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}'
const RECEIVED_PART = /^[0-9a-f]{64}-[0-9a-f-]{36}\.part$/
const MANIFEST_PART = new RegExp(`^[0-9a-f]{64}\\.json\\.(?:\\d+\\.)?${UUID}\\.tmp$`)
const RENDER_FOLDER = /^render-[A-Za-z0-9]{6}$/
const isRender = (name: string) =>
  name.endsWith('-专业处理.wav') || ['processed.wav', 'seam', OWNER_MARKER].includes(name)

export interface LeftOverFolders {
  mediaDirectory: string
  proAudioDirectory: string
}

/**
 * Removes what interrupted receives and pitch renders left: exact names, plain files, and nothing
 * through a link. A file that can't be removed stays; the start goes on in every case.
 */
export async function cleanupTemporaryMedia(
  { mediaDirectory, proAudioDirectory }: LeftOverFolders,
  log: Log,
): Promise<{ removed: number; failed: number }> {
  const counts = { removed: 0, failed: 0 }
  const trying = async (work: () => Promise<void>) => {
    try {
      await work()
    } catch (error) {
      if (isMissing(error)) return
      counts.failed += 1
      log('清理上次中断的临时素材失败，已保留文件', error)
    }
  }
  const removeFile = (path: string) =>
    trying(async () => {
      if (!(await lstat(path)).isFile()) return
      await rm(path)
      counts.removed += 1
    })
  const inFolder = (folder: string, visit: (path: string, name: string) => Promise<void>) =>
    trying(async () => {
      if (!(await lstat(folder)).isDirectory()) return
      for (const name of await readdir(folder)) await visit(join(folder, name), name)
    })
  const removeRenders = (folder: string) =>
    trying(async () => {
      if (!(await lstat(folder)).isDirectory()) return
      const entries = await readdir(folder, { withFileTypes: true })
      if (!entries.every((entry) => entry.isFile() && isRender(entry.name))) return
      await endAudioWriters(folder)
      for (const { name } of entries) await removeFile(join(folder, name))
      await rmdir(folder)
    })

  await inFolder(mediaDirectory, async (path, name) => {
    if (name !== '.sync-parts') return
    await inFolder(path, async (part, partName) => {
      if (RECEIVED_PART.test(partName)) await removeFile(part)
    })
  })
  await inFolder(proAudioDirectory, async (path, name) => {
    if (MANIFEST_PART.test(name)) await removeFile(path)
    else if (RENDER_FOLDER.test(name)) await removeRenders(path)
  })
  return counts
}
