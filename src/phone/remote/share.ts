import { PROGRAM_NAME, REMOTE_DESCRIPTION, REMOTE_TITLE } from '#shared/text/product'
import { copyField } from '../common/copy'
import { find, setText } from '../common/dom'
import { hideDialog, showDialog } from '../common/notices/notices'
import type { RemotePage } from './page'

/** The dialog that hands the link on, to another phone or another browser. */
export function createShare(page: RemotePage, token: string): void {
  const dialog = find<HTMLDialogElement>('#share')
  const button = find('#share-button')
  const field = find<HTMLInputElement>('#share-link')
  const link = token ? location.href : ''
  let result = ''

  function tell(text: string): void {
    result = text
    setText(find('#share-result'), page.t(result))
  }
  function close(): void {
    hideDialog(dialog)
    button.focus()
  }
  async function share(): Promise<void> {
    if (!link || !navigator.share) return tell('此浏览器不支持系统分享，请复制完整链接。')
    try {
      await navigator.share({ title: REMOTE_TITLE, text: REMOTE_DESCRIPTION, url: link })
    } catch (error) {
      if ((error as Error).name !== 'AbortError') tell('分享未完成，请复制完整链接。')
    }
  }

  field.value = link
  if (link) find<HTMLAnchorElement>('#share-open').href = link
  button.addEventListener('click', () => {
    tell('')
    showDialog(dialog)
  })
  find('.close', dialog).addEventListener('click', close)
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault()
    close()
  })
  find('#share-copy').addEventListener('click', async () => {
    tell(link && (await copyField(field)) ? '完整链接已复制' : '请长按链接并复制')
  })
  find('#share-system').addEventListener('click', () => void share())

  page.draw(() => {
    setText(find('#share-result'), page.t(result))
    setText(
      find('#share-reach'),
      page.t(
        '局域网链接需要网络互通。互联网链接通过 {0} 服务器连接，电脑开启遥控并联网时可使用；新建链接会撤销旧钥匙。',
        PROGRAM_NAME,
      ),
    )
  })
}
