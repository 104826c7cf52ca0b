/*
 * Builds the exit question as one self-contained HTML page and lets the host's document dialog
 * show it over the parent window. Language and colours are chosen anew for each call, then go into
 * the page as plain text. The answer travels back as the name of the pressed button, and only one
 * name means yes.
 */
import { PROGRAM_NAME } from '#shared/text/product'
import type { DesktopHost, DialogColours, HostWindow } from '../host/host'
import { dialogColours } from '../preferences/window-appearance'
import { FONTS } from '../text/fonts'

/**
 * What the caller knows at the moment of asking; the parent may be null or already destroyed,
 * which answers the question with no.
 */
export interface ExitQuestion {
  parent: HostWindow | null
  /**
   * Theme and locale are accepted unchecked: dialogColours receives the theme as it is, and the
   * locale is only compared with 'en'.
   */
  theme: unknown
  locale: unknown
  /** The show lock is on: someone may be in the middle of a performance. */
  locked: boolean
}

/**
 * Serves every locale except 'en', and its shape is the pattern for the other language.
 */
const chinese = {
  language: 'zh-CN',
  title: '确认退出',
  lockedLabel: '演出锁已开启',
  heading: '确认结束本次使用？',
  explanation: '退出会停止所有音乐，当前修改将在关闭前保存。',
  stay: '继续使用',
  exit: '确认退出',
}

/**
 * Typed after the Chinese texts, so the compiler refuses a text that is missing or misnamed here.
 */
const english: typeof chinese = {
  language: 'en',
  title: 'Confirm exit',
  lockedLabel: 'SHOW LOCK IS ON',
  heading: 'Finish this session?',
  explanation: 'Exiting stops all music. Your changes will be saved before the window closes.',
  stay: 'Stay here',
  exit: 'Exit',
}

/** Asks before the program ends, while the music plays on; true only when the operator confirms. */
export async function showExitConfirmation(
  dialogs: Pick<DesktopHost['dialogs'], 'document'>,
  { parent, theme, locale, locked }: ExitQuestion,
): Promise<boolean> {
  // False therefore also means that nobody was asked, not only that the operator chose to stay.
  if (!parent || parent.destroyed) return false
  // Only the exact string 'en' selects English; 'en-US', null or undefined get Chinese.
  const texts = locale === 'en' ? english : chinese
  const colours = dialogColours(theme)
  // The names in `buttons` equal the ids of the two buttons in confirmationPage, and the
  // comparison below relies on 'confirm', so the three places change together. The background
  // repeats the page's own paper colour. The small label above the heading warns of the show lock
  // when it is on and otherwise carries the program's name in capitals.
  const pressed = await dialogs.document({
    parent,
    title: texts.title,
    width: 480,
    height: 286,
    background: colours.paper,
    html: confirmationPage(texts, colours, locked ? texts.lockedLabel : PROGRAM_NAME.toUpperCase()),
    buttons: ['cancel', 'confirm'],
  })
  // Anything else, 'cancel' as well as null, keeps the session running.
  return pressed === 'confirm'
}

/** Runs no script: whoever shows the page serves its buttons, and marks the body while keys are used. */
const confirmationPage = (texts: typeof chinese, colours: DialogColours, label: string) => `<!doctype html>
<html lang="${texts.language}" translate="no">
<head>
<meta charset="utf-8">
<meta name="google" content="notranslate">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'none'">
<title>${texts.title}</title>
<style>
* { box-sizing: border-box; margin: 0; }
body {
  display: flex; flex-direction: column; height: 100vh; padding: 36px 32px 28px; overflow: hidden;
  background: ${colours.paper}; color: ${colours.ink}; user-select: none; cursor: default;
  font-family: ${FONTS};
}
small { color: ${colours.label}; font-size: 12px; font-weight: 600; letter-spacing: 0.12em; }
h1 { margin: 12px 0 8px; font-size: 24px; font-weight: 650; line-height: 32px; }
p { color: ${colours.detail}; font-size: 14px; line-height: 22px; }
footer { display: flex; justify-content: flex-end; gap: 8px; margin-top: auto; }
button {
  height: 40px; padding: 0 20px; border: 1px solid ${colours.line}; border-radius: 8px; outline: none;
  background: transparent; color: inherit; font: inherit; font-size: 14px; font-weight: 500;
}
#confirm { border: 0; background: ${colours.button}; color: ${colours.buttonInk}; font-weight: 650; }
button:hover { filter: brightness(1.06); }
button:active { filter: brightness(0.94); }
body[data-keyboard-nav="true"] button:focus { text-decoration: underline 2px; text-underline-offset: 5px; }
</style>
</head>
<body role="dialog" aria-modal="true" aria-labelledby="heading" aria-describedby="explanation">
<small>${label}</small>
<h1 id="heading">${texts.heading}</h1>
<p id="explanation">${texts.explanation}</p>
<footer>
<button type="button" id="cancel" autofocus>${texts.stay}</button>
<button type="button" id="confirm">${texts.exit}</button>
</footer>
</body>
</html>
`
