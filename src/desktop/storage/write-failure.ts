import { t } from '../text/localization'
import { errorCode } from './files'

const texts: Readonly<Record<string, string>> = {
  ENOSPC: '磁盘空间不足，请清理后重试',
  EDQUOT: '磁盘空间不足，请清理后重试',
  EACCES: '没有权限写入项目文件夹，请检查权限后重试',
  EPERM: '没有权限写入项目文件夹，请检查权限后重试',
  EROFS: '没有权限写入项目文件夹，请检查权限后重试',
}

/** Says in words what the operator can mend; keeps the code for callers that branch on it. */
export function writeFailure(error: unknown): unknown {
  const code = errorCode(error) ?? ''
  const text = texts[code]
  return text ? Object.assign(new Error(t(text), { cause: error }), { code }) : error
}
