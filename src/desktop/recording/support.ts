import type { HostInfo } from '../host/host'

interface Installation {
  /** Without one, the recorder is our own program, which needs the sound server's tools. */
  hasNativeRecorder: boolean
  hasSoundTools: boolean
}

/** Why this computer can't record what it plays; null when it can. */
export function recordingRefusal(
  { platform, arch, systemRelease }: Pick<HostInfo, 'platform' | 'arch' | 'systemRelease'>,
  { hasNativeRecorder, hasSoundTools }: Installation,
): string | null {
  const [major = 0, minor = 0] = systemRelease.split('.').map(Number)
  // Release 14.2 has the kernel 23.2.
  if (platform === 'darwin' && (major < 23 || (major === 23 && minor < 2))) {
    return '系统内录需要 macOS 14.2 或更新版本'
  }
  if (platform === 'win32' && arch !== 'x64') return '系统内录需要 Windows x64 版播放器'
  if (!['darwin', 'win32', 'linux'].includes(platform)) return '当前操作系统不支持系统内录'
  const installed = hasNativeRecorder || (platform === 'linux' && hasSoundTools)
  return installed ? null : '此安装未附带系统录音组件'
}
