import { lstat, mkdir, mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { errorCode, isMissing } from '../../storage/files'
import { t } from '../../text/localization'

const NO_RIGHT = '没有权限写入所选导出位置，请选择可写入的文件夹后重试'
const FULL = '导出磁盘剩余空间不足，请释放空间或更换磁盘'
const GONE = '导出位置已不存在或磁盘已断开，请重新选择保存位置'

const TEXTS: Readonly<Record<string, string>> = {
  EACCES: NO_RIGHT,
  EPERM: NO_RIGHT,
  EROFS: '所选导出位置为只读，请选择可写入的磁盘或文件夹',
  ENOSPC: FULL,
  EDQUOT: FULL,
  ENOENT: GONE,
  // What a file that is open gets from a disk that was pulled out.
  EIO: GONE,
  // So many sticks are formatted.
  EFBIG: '所选磁盘的格式存不下超过 4 GB 的文件，请换用 exFAT 格式的磁盘',
}

/** Says what the operator can do about a place that can't be written to; any other failure stays as it is. */
function exportLocationError(error: unknown): unknown {
  const code = errorCode(error) ?? ''
  const text = TEXTS[code]
  return text ? Object.assign(new Error(t(text), { cause: error }), { code }) : error
}

/** Does something with the place of an export, and fails in words. */
export async function atExportLocation<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    throw exportLocationError(error)
  }
}

/** Makes the folder of an export's target where it is missing. */
export const ensureExportDirectory = (target: string): Promise<void> =>
  atExportLocation(async () => {
    const folder = dirname(target)
    // Never made again: Windows refuses that for the root of a drive.
    const status = await stat(folder).catch((error) => {
      if (isMissing(error)) return null
      throw error
    })
    if (!status) await mkdir(folder, { recursive: true })
    else if (!status.isDirectory()) throw new Error(t('导出目标路径不是文件夹，请重新选择保存位置'))
  })

const STAGING = '.ombrix-export-'
const IS_STAGING = /^\.ombrix-export-[A-Za-z0-9]{6}$/
/** No export takes this long, not even one that another computer makes on the same disk. */
const LEFT_OVER_MS = 24 * 60 * 60 * 1000

/** A folder beside the target, in which an export is made before it appears. */
export async function makeStagingFolder(parent: string): Promise<string> {
  await removeLeftOvers(parent)
  return atExportLocation(() => mkdtemp(join(parent, STAGING)))
}

/** Removes what exports of a killed program have left here: nobody sees it, and it can fill a disk. */
async function removeLeftOvers(parent: string): Promise<void> {
  for (const name of await readdir(parent).catch(() => [])) {
    if (!IS_STAGING.test(name)) continue
    const path = join(parent, name)
    const status = await lstat(path).catch(() => null)
    if (!status?.isDirectory() || Date.now() - status.mtimeMs < LEFT_OVER_MS) continue
    await rm(path, { recursive: true, force: true }).catch(() => {})
  }
}
