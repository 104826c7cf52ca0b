import { normalizeUiTheme } from '#shared/preferences/ui-theme'
import { isRecord } from '#shared/values'
import { dressDocument } from './document-look'
import { type PreferenceHost, storedUiPreferences } from './stored'

interface FirstFrameHost extends Pick<PreferenceHost, 'storage'> {
  document: Document
  navigator: { readonly platform: string; readonly userAgent: string }
  desktop?: PreferenceHost['desktop'] & { readonly platform?: string }
}

/** Gives the root element its platform, theme and language before anything is painted: no other look flashes up. */
export function prepareFirstFrame(host: FirstFrameHost): void {
  const platform = host.desktop?.platform ?? platformOf(host.navigator)
  host.document.documentElement.dataset.platform = platform
  if (platform === 'win32') fetchFontsEarly(host.document)
  // The desktop side's record decides in the end, and opening the page's own copy would hold up the first frame.
  const known = host.desktop?.initialUiPreferences ?? storedUiPreferences(host)
  const { theme, locale } = isRecord(known) ? known : {}
  dressDocument(host.document, { theme: normalizeUiTheme(theme), locale: locale === 'en' ? 'en' : 'zh' })
}

/** Elsewhere the first frame would only wait for them. */
function fetchFontsEarly({ head }: Document): void {
  for (const address of ['/fonts/Inter-Variable.woff2', '/fonts/NotoSansSC-Variable.woff2']) {
    if (head.querySelector(`link[rel=preload][href="${address}"]`)) continue
    const hint = head.ownerDocument.createElement('link')
    Object.assign(hint, {
      rel: 'preload',
      as: 'font',
      type: 'font/woff2',
      crossOrigin: 'anonymous',
      href: address,
    })
    head.append(hint)
  }
}

function platformOf({ platform, userAgent }: FirstFrameHost['navigator']): string {
  const name = platform || userAgent
  if (name.includes('Win')) return 'win32'
  return name.includes('Mac') ? 'darwin' : 'web'
}
