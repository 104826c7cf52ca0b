import type { WindowsCaptureMode } from '#shared/recording/records'

/** The first build that can leave a program's own sound out of what it records. */
const EXCLUDING_BUILD = 20_348

/** How Windows records an output: the default one without this player where it can, a named one as a whole. */
export function windowsCaptureMode(systemRelease: string, uid: string): WindowsCaptureMode {
  const [major = 0, , build = 0] = systemRelease.split('.').map(Number)
  const excludes = major > 10 || (major === 10 && build >= EXCLUDING_BUILD)
  return uid === '' && excludes ? 'exclude-process' : 'endpoint'
}
