import { find, setFlag, setText } from '../common/dom'
import { markupTexts } from '../text/translate'
import { failureText, isLanguage, keepLanguage } from './language'
import { CONNECTIONS, type RemotePage } from './page'

/** The texts of the markup, the connection, the message line, and the language of them all. */
export function createShell(page: RemotePage): void {
  const writeTexts = markupTexts(document)
  const languages = find<HTMLSelectElement>('#language')
  const [connection, message] = [find('#connection'), find('#message')]
  let shown = ''

  languages.addEventListener('change', () => {
    const language = languages.value
    if (!isLanguage(language)) return
    keepLanguage(language)
    page.set({ chosenLanguage: language })
  })

  page.draw(() => {
    const { t, view, language } = page
    if (shown !== language) {
      shown = language
      document.documentElement.lang = language === 'en' ? 'en' : 'zh-CN'
      languages.value = language
      writeTexts(t)
    }
    setText(connection, t(CONNECTIONS[view.connection]))
    setFlag(connection, 'state', view.connection)
    const { text, failure, isError = false } = view.message
    setText(message, t(text, failure === undefined ? '' : failureText(t, failure)))
    setFlag(message, 'error', isError)
    setFlag(document.body, 'mode', view.mode)
  })
}
