import type { DesktopContext } from '../context'
import type { PermissionRequest } from '../host/host'
import { sessionHeaders } from '../web/session-header'
import { isAppUrl } from './links'

const PAGE_PERMISSIONS = new Set([
  ...['fullscreen', 'speaker-selection', 'midi', 'midiSysex', 'media'],
  // Where the screens lie: boards open on another one than the operator's.
  'window-management',
])

type Windows = Pick<DesktopContext, 'host' | 'mainWindow' | 'auxiliaryWindows' | 'server'>

/** Only the main page holds permissions, and it may hear an input but never see a camera. */
export function mayHold(context: Windows, request: PermissionRequest): boolean {
  const { mainWindow } = context
  return (
    mainWindow !== null &&
    !mainWindow.destroyed &&
    request.page === mainWindow.page &&
    PAGE_PERMISSIONS.has(request.permission) &&
    !request.video &&
    isAppUrl(context, request.address || mainWindow.address)
  )
}

export function installSessionSecurity(context: Windows): void {
  const { network } = context.host
  network.setHeaderRule((request) => sessionHeaders(context, request))
  network.setPermissionRule((request) => mayHold(context, request))
  network.refuseDevices()
}
