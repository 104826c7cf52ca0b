import { isAbsolute, resolve } from 'node:path'
import { errorCode } from '../../storage/files'

const MAX_PATH = 4096

/** A path from outside in its one form, without a slash at its end: with one, a link would be followed. */
export function validPath(value: unknown): string {
  const isPath =
    typeof value === 'string' && value.length <= MAX_PATH && !value.includes('\0') && isAbsolute(value)
  if (!isPath) throw new Error('请选择有效的文件夹位置')
  return resolve(value)
}

export const isLrcName = (name: string): boolean => name.toLowerCase().endsWith('.lrc')

const TEXTS: Readonly<Record<string, string>> = {
  EACCES: '没有读取权限',
  EPERM: '没有读取权限',
  ENOENT: '文件已移动或不存在',
}

/** Why something could not be read, as a source text for the operator. */
export function readFailure(error: unknown): string {
  const code = errorCode(error)
  if (code !== undefined) return TEXTS[code] ?? '无法读取，请检查文件'
  return (error instanceof Error && error.message) || '无法读取'
}

/** Equal for paths that mean the same entry: Windows finds a file by its name in any case of letters. */
export const pathKey = (path: string, platform: NodeJS.Platform): string =>
  platform === 'win32' ? path.toLowerCase() : path
