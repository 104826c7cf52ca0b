import { t } from '../text/localization'
import { errorCode } from './files'

export const DISK_FULL = '磁盘空间不足，请清理后重试'

const texts: Readonly<Record<string, string>> = {
  ENOSPC: DISK_FULL,
  EDQUOT: DISK_FULL,
  EACCES: '没有权限写入项目文件夹，请检查权限后重试',
  EPERM: '没有权限写入项目文件夹，请检查权限后重试',
  EROFS: '没有权限写入项目文件夹，请检查权限后重试',
}

/** Only a write fails like this, so it is clear also where the same step reads a file of the operator's. */
export const isDiskFull = (error: unknown): boolean => texts[errorCode(error) ?? ''] === DISK_FULL

/** Says in words what the operator can mend; keeps the code for callers that branch on it. */
export function writeFailure(error: unknown): unknown {
  const code = errorCode(error) ?? ''
  const text = texts[code]
  return text ? Object.assign(new Error(t(text), { cause: error }), { code }) : error
}
