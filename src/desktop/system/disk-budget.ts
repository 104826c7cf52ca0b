import { statfs } from 'node:fs/promises'
import { errorCode } from '../storage/files'
import { t } from '../text/localization'

/** Kept free on every volume. */
const RESERVE = 64 * 1024 * 1024

export type FreeSpaceQuery = (folder: string) => Promise<{ bavail: bigint; bsize: bigint }>

export const queryFreeSpace: FreeSpaceQuery = (folder) => statfs(folder, { bigint: true })

/** How many bytes may still be written to the folder's volume; unlimited where the system can't tell. */
export async function diskBudget(
  folder: string,
  freeSpace: FreeSpaceQuery = queryFreeSpace,
  reserve = RESERVE,
): Promise<number> {
  try {
    const { bavail, bsize } = await freeSpace(folder)
    const budget = bavail * bsize - BigInt(reserve)
    return budget > 0n ? Number(budget) : 0
  } catch (error) {
    if (['ENOSYS', 'ENOTSUP'].includes(errorCode(error) ?? '')) return Number.POSITIVE_INFINITY
    throw error
  }
}

export const noDiskSpace = () =>
  Object.assign(new Error(t('磁盘可用空间不足，请释放空间后重试')), { code: 'ENOSPC' })

/** Refuses a write that would fill the disk in the middle of a show. */
export async function requireDiskSpace(
  folder: string,
  bytes: number,
  freeSpace: FreeSpaceQuery = queryFreeSpace,
): Promise<void> {
  if (!Number.isSafeInteger(bytes) || bytes < 0) throw new Error(t('无法确定所需的磁盘空间'))
  if (bytes === 0) return
  if (bytes > (await diskBudget(folder, freeSpace))) {
    throw noDiskSpace()
  }
}
