import { normalizeUiTheme } from '#shared/preferences/ui-theme'
import { isRecord } from '#shared/values'
import { type PreferenceHost, storedUiPreferences } from './stored'

interface FirstFrameHost extends Pick<PreferenceHost, 'storage'> {
  document: Document
  navigator: { readonly platform: string; readonly userAgent: string }
  desktop?: PreferenceHost['desktop'] & { readonly platform?: string }
}

/** Loaded before their first use where the interface is set in them. */
const EARLY_FONTS = ['/fonts/Inter-Variable.woff2', '/fonts/NotoSansSC-Variable.woff2']

/** Gives the root element its platform and theme before anything is painted, so that no other colour flashes up. */
export function prepareFirstFrame(host: FirstFrameHost): void {
  const root = host.document.documentElement
  const platform = host.desktop?.platform ?? platformOf(host.navigator)
  root.dataset.platform = platform
  if (platform === 'win32') loadFontsEarly(host.document)

  const stored = storedUiPreferences(host)
  root.dataset.theme = normalizeUiTheme(isRecord(stored) ? stored.theme : undefined)
}

function platformOf({ platform, userAgent }: FirstFrameHost['navigator']): string {
  const name = platform || userAgent
  if (name.includes('Win')) return 'win32'
  return name.includes('Mac') ? 'darwin' : 'web'
}

function loadFontsEarly(page: Document): void {
  for (const address of EARLY_FONTS) {
    if (page.head.querySelector(`link[rel="preload"][href="${address}"]`)) continue
    const hint = page.createElement('link')
    Object.assign(hint, { rel: 'preload', as: 'font', type: 'font/woff2', crossOrigin: 'anonymous' })
    hint.setAttribute('href', address)
    page.head.append(hint)
  }
}
