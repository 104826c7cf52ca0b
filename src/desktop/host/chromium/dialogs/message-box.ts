import { escapeHtml } from '#shared/text/escape-html'
import { FONTS } from '../../../text/fonts'
import { getLocale } from '../../../text/localization'
import type { DialogColours, MessageBox } from '../../host'

/** Used until the program has told its own colours. */
export const PLAIN_COLOURS: DialogColours = {
  paper: '#f4f7f3',
  ink: '#132b21',
  detail: '#65756b',
  label: '#987130',
  line: '#c5d1c9',
  button: '#19523c',
  buttonInk: '#ffffff',
}

type Content = Pick<MessageBox, 'title' | 'message' | 'detail' | 'buttons' | 'focused'> & {
  /** A bar below the text. */
  progress?: boolean
}

export const buttonId = (index: number) => `button-${index}`

/** The document of a message box; `column` puts its buttons below each other, as a small menu. */
export function messagePage(content: Content, colours: DialogColours, column = false): string {
  const buttons = content.buttons.map((text, index) => {
    const focused = index === (content.focused ?? 0)
    return `<button type="button" id="${buttonId(index)}"${focused ? ' class="main" autofocus' : ''}>${escapeHtml(text)}</button>`
  })
  const detail = content.detail ? `<p>${escapeHtml(content.detail)}</p>` : ''
  const bar = content.progress ? '<progress max="1" value="0"></progress>' : ''
  return `<!doctype html>
<html lang="${getLocale() === 'en' ? 'en' : 'zh-CN'}" translate="no">
<head>
<meta charset="utf-8">
<meta name="google" content="notranslate">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'none'">
<title>${escapeHtml(content.title)}</title>
<style>
* { box-sizing: border-box; margin: 0; }
body {
  padding: 28px 32px 24px; background: ${colours.paper}; color: ${colours.ink}; cursor: default;
  font: 14px/22px ${FONTS};
}
:lang(en) { font-variant-east-asian: proportional-width; }
h1 { font-size: 18px; font-weight: 650; line-height: 26px; }
p { max-height: 300px; margin-top: 8px; overflow: auto; color: ${colours.detail}; white-space: pre-wrap; overflow-wrap: anywhere; }
progress { width: 100%; margin-top: 16px; accent-color: ${colours.button}; }
footer { display: flex; gap: 8px; margin-top: 24px; ${column ? 'flex-direction: column' : 'justify-content: flex-end; flex-wrap: wrap'}; }
button {
  min-height: 36px; padding: 6px 18px; border: 1px solid ${colours.line}; border-radius: 8px; outline: none;
  background: transparent; color: inherit; font: inherit;
}
button.main { border-color: transparent; background: ${colours.button}; color: ${colours.buttonInk}; font-weight: 600; }
button:hover { filter: brightness(1.06); }
body[data-keyboard-nav="true"] button:focus { text-decoration: underline 2px; text-underline-offset: 5px; }
</style>
</head>
<body role="alertdialog" aria-modal="true" aria-labelledby="message">
<h1 id="message">${escapeHtml(content.message)}</h1>
${detail}${bar}
<footer>${buttons.join('')}</footer>
</body>
</html>
`
}
