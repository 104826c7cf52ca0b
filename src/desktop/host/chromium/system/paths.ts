import { execFileSync } from 'node:child_process'
import { homedir, tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import type { PathKind } from '../../host'

const NAMES = { desktop: 'Desktop', documents: 'Documents', downloads: 'Downloads', music: 'Music' } as const
const XDG_NAMES = {
  desktop: 'DESKTOP',
  documents: 'DOCUMENTS',
  downloads: 'DOWNLOAD',
  music: 'MUSIC',
} as const

export function userPath(kind: PathKind): string {
  const home = homedir()
  if (kind === 'home') return home
  if (kind === 'temporary') return tmpdir()
  if (kind === 'appData') return appData(home)
  return (process.platform === 'linux' && xdgFolder(XDG_NAMES[kind])) || join(home, NAMES[kind])
}

function appData(home: string): string {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(home, 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support')
  return process.env.XDG_CONFIG_HOME || join(home, '.config')
}

/** On Linux these folders have names of the user's language; for one that was never set up, home is the answer. */
function xdgFolder(name: string): string | null {
  try {
    const path = execFileSync('xdg-user-dir', [name], { encoding: 'utf8', timeout: 2_000 }).trim()
    return isAbsolute(path) && path !== homedir() ? path : null
  } catch {
    return null
  }
}
