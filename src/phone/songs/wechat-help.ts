import { copyField } from '../common/copy'
import { find } from '../common/dom'
import { key } from './computer'

/** So long a list of files takes to open at most. */
const OPENS_WITHIN_MS = 1100

/** WeChat may open nothing at a tap, without a word: then the page says how to go on in another browser. */
export function helpInWeChat(picker: HTMLInputElement): { hide(): void } {
  const help = find('#help')
  const field = find<HTMLInputElement>('#link')
  const status = find('#copy-status')
  let timer = 0
  picker.multiple = false
  picker.addEventListener('click', () => {
    clearTimeout(timer)
    timer = window.setTimeout(() => {
      help.hidden = false
    }, OPENS_WITHIN_MS)
  })
  find('#copy-link').onclick = async () => {
    field.value = `${location.origin}/#receive=${key}`
    const isCopied = await copyField(field)
    field.hidden = isCopied
    status.textContent = isCopied
      ? '已复制，在系统浏览器中粘贴即可继续。'
      : '请长按上面的链接，复制到系统浏览器。'
  }
  return {
    hide() {
      clearTimeout(timer)
      help.hidden = true
    },
  }
}
