import { isAbsolute, join } from 'node:path'
import type { DesktopHost } from './host/host'

/**
 * The folder of this user's data. A development run can be given one of its own, so that it never touches
 * the shows of an installed player.
 */
export function userDataFolder(host: Pick<DesktopHost, 'info' | 'path'>, own: string | undefined): string {
  if (!host.info.packaged && own !== undefined && isAbsolute(own)) return own
  return join(host.path('appData'), 'jichuan-isle-ombrix-pro')
}
