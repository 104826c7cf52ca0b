import type { DesktopContext } from '../context'
import { publicHttpsLink } from '../system/public-link'
import { t } from '../text/localization'

export function isAppUrl({ server }: Pick<DesktopContext, 'server'>, address: string): boolean {
  return server !== null && URL.canParse(address) && new URL(address).origin === server.origin
}

/** Hands a public link to the system's browser; true when there was one to hand over. */
export function openSafeExternal(
  { host, log }: Pick<DesktopContext, 'host' | 'log'>,
  address: unknown,
): boolean {
  const link = publicHttpsLink(address)
  if (link === null) return false
  host.openExternal(link).catch((error) => log(t('打开外部链接失败'), error))
  return true
}
