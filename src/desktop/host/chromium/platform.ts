import type { HostNetwork, HostWindow, Permission, WindowLook } from '../host'
import type { Browser, PageTarget } from './browser/browser'
import type { Session } from './browser/connection'
import type { Scripts } from './scripts'
import type { ScreenWake } from './system/screen-wake'
import type { Channels } from './window/bridge-end'
import type { Bounds } from './window/placement'

/** What all windows of the adapter share. */
export interface ChromiumPlatform {
  readonly browser: Browser
  readonly scripts: Scripts
  readonly channels: Channels
  readonly rules: {
    headers: Parameters<HostNetwork['setHeaderRule']>[0]
    permissions: Parameters<HostNetwork['setPermissionRule']>[0]
  }
  readonly screen: ScreenWake
  readonly report: (message: string, error?: unknown) => void
  /** Gives a new document the colour scheme of the program. */
  dress(session: Session): void
  addPopup(look: WindowLook, popup: PageTarget, bounds: Bounds): HostWindow
  windowClosed(window: HostWindow): void
  windowFocused(window: HostWindow): void
  quit(): void
}

/** What the browser calls the permissions that a page may ask for. */
const NAMES: Readonly<
  Record<Exclude<Permission, 'media'>, 'midi' | 'midiSysex' | 'speakerSelection' | 'windowManagement' | null>
> = {
  midi: 'midi',
  midiSysex: 'midiSysex',
  'speaker-selection': 'speakerSelection',
  'window-management': 'windowManagement',
  // Asked for by a click, and granted without a question.
  fullscreen: null,
}

/** The browser keeps permissions by address, so the rule is asked for each of them before a page is loaded. */
export async function grantPermissions(
  { browser, rules }: ChromiumPlatform,
  page: number,
  address: string,
): Promise<void> {
  const { origin, protocol } = new URL(address)
  if (protocol !== 'http:') return
  const allowed = (permission: Permission, video?: boolean): boolean => {
    try {
      return rules.permissions({ permission, page, address, ...(video !== undefined && { video }) })
    } catch {
      return false
    }
  }
  const permissions = Object.entries(NAMES).flatMap(([permission, name]) =>
    name && allowed(permission as Permission) ? [name] : [],
  )
  await browser.call('Browser.grantPermissions', {
    origin,
    permissions: [
      ...permissions,
      'wakeLockScreen',
      ...(allowed('media', false) ? (['audioCapture'] as const) : []),
      ...(allowed('media', true) ? (['videoCapture'] as const) : []),
    ],
  })
}
