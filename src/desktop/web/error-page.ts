import { escapeHtml } from '#shared/text/escape-html'
import { FONTS } from '../text/fonts'
import { getLocale, t } from '../text/localization'

/** What the operator sees when the page itself cannot be shown. It runs no script and needs no other file. */
export function errorPage(title: string, detail: string): string {
  const heading = escapeHtml(t(title))
  return `<!doctype html>
<html lang="${getLocale() === 'en' ? 'en' : 'zh-CN'}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="dark">
<title>${heading}</title>
<style>
* { box-sizing: border-box; margin: 0; }
body {
  display: grid; min-height: 100vh; place-items: center; padding: 24px;
  background: #090909; color: #e9eeea;
  font: 14px/20px ${FONTS};
}
main { display: grid; gap: 16px; width: min(560px, 100%); padding: 32px; border: 1px solid #27322c; border-radius: 12px; background: #141b17; }
svg { width: 40px; fill: #ff9388; stroke: #141b17; stroke-width: 2.6; stroke-linecap: round; }
h1 { font-size: 24px; font-weight: 650; line-height: 32px; }
p { overflow-wrap: anywhere; }
p:last-child { color: #f2b65c; }
</style>
</head>
<body>
<main>
<svg viewBox="0 0 24 24" aria-hidden="true"><circle cx="12" cy="12" r="11.5" stroke="none"/><path d="M12 6.5v6.2M12 17v.1"/></svg>
<h1>${heading}</h1>
<p>${escapeHtml(t(detail))}</p>
<p>${escapeHtml(t('请完全退出应用后重新打开。如果问题持续，请保留此画面并联系技术支持。'))}</p>
</main>
</body>
</html>
`
}
