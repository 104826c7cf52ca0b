import { escapeHtml } from '#shared/text/escape-html'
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
  display: grid; min-height: 100vh; place-items: center; padding: 32px;
  background: #11251d; color: #edf3ed;
  font-family: Inter, "Noto Sans SC", "PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", system-ui, sans-serif;
}
main { max-width: 560px; padding: 40px; border: 1px solid #516859; border-radius: 12px; line-height: 1.6; }
h1 { font-size: 22px; line-height: 1.4; }
p { margin-top: 16px; color: #afbeb1; overflow-wrap: anywhere; }
p:last-child { color: #cfaf70; }
</style>
</head>
<body>
<main>
<h1>${heading}</h1>
<p>${escapeHtml(t(detail))}</p>
<p>${escapeHtml(t('请完全退出应用后重新打开。如果问题持续，请保留此画面并联系技术支持。'))}</p>
</main>
</body>
</html>
`
}
