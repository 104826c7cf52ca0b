import { createRequire } from 'node:module'
import type { HostInfo } from '../host/host'
import { findOnPath } from '../system/find-program.mjs'

/** Why this computer can't record what it plays; null when it can. */
export function recordingRefusal(
  { platform, arch, systemRelease }: Pick<HostInfo, 'platform' | 'arch' | 'systemRelease'>,
  hasRecorder: boolean,
): string | null {
  const [major = 0, minor = 0] = systemRelease.split('.').map(Number)
  // Release 14.2 has the kernel 23.2.
  if (platform === 'darwin' && (major < 23 || (major === 23 && minor < 2))) {
    return '系统内录需要 macOS 14.2 或更新版本'
  }
  if (platform === 'win32' && arch !== 'x64') return '系统内录需要 Windows x64 版播放器'
  if (!['darwin', 'win32', 'linux'].includes(platform)) return '当前操作系统不支持系统内录'
  return hasRecorder ? null : '此安装未附带系统录音组件'
}

/** Whether our own recorder finds here what it hears with. */
export function canHearOutputs(platform: string): boolean {
  if (platform === 'linux') return findOnPath(['parec']) !== null && findOnPath(['pactl']) !== null
  if (platform !== 'win32') return false
  try {
    // It calls Windows for us, and is installed only where it can be.
    createRequire(import.meta.url)('koffi')
    return true
  } catch {
    return false
  }
}
