import { normalizeUiTheme } from '#shared/preferences/ui-theme'
import { isRecord } from '#shared/values'
import { type PreferenceHost, storedUiPreferences } from './stored'

interface FirstFrameHost extends Pick<PreferenceHost, 'storage'> {
  document: Document
  navigator: { readonly platform: string; readonly userAgent: string }
  desktop?: PreferenceHost['desktop'] & { readonly platform?: string }
}

/** Gives the root element its platform and theme before anything is painted, so that no other colour flashes up. */
export function prepareFirstFrame(host: FirstFrameHost): void {
  const root = host.document.documentElement
  root.dataset.platform = host.desktop?.platform ?? platformOf(host.navigator)
  const stored = storedUiPreferences(host)
  root.dataset.theme = normalizeUiTheme(isRecord(stored) ? stored.theme : undefined)
}

function platformOf({ platform, userAgent }: FirstFrameHost['navigator']): string {
  const name = platform || userAgent
  if (name.includes('Win')) return 'win32'
  return name.includes('Mac') ? 'darwin' : 'web'
}
