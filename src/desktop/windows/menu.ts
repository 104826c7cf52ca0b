import { PRODUCT_NAME } from '#shared/text/product'
import type { DesktopHost, HostWindow, MenuEntry } from '../host/host'
import { t } from '../text/localization'

const separator = { separator: true } as const

/**
 * Answers what fills the menu, in the language of the moment. On Windows the page's own header holds the
 * controls; elsewhere the system's menu bar is filled.
 */
export function createMenu(host: DesktopHost): () => void {
  let focused: HostWindow | null = null
  host.app.on('windowFocus', (window) => {
    focused = window
  })
  return () => host.setMenu(host.info.platform === 'win32' ? null : applicationMenu(() => focused))
}

function applicationMenu(focusedWindow: () => HostWindow | null): MenuEntry[] {
  const product = [PRODUCT_NAME]
  // Without accelerators: the key that confirms a text field would reach the page a second time.
  const press = (label: string, key: Parameters<HostWindow['pressKey']>[0]): MenuEntry => ({
    label: t(label),
    run: () => focusedWindow()?.pressKey(key),
  })
  return [
    {
      label: PRODUCT_NAME,
      submenu: [
        { role: 'about', label: t('关于{0}', product) },
        separator,
        { role: 'hide', label: t('隐藏{0}', product) },
        { role: 'hideOthers', label: t('隐藏其他') },
        { role: 'unhide', label: t('全部显示') },
        separator,
        { role: 'quit', label: t('退出{0}', product) },
      ],
    },
    {
      label: t('编辑'),
      submenu: [
        { role: 'undo', label: t('撤销') },
        { role: 'redo', label: t('重做') },
        separator,
        { role: 'cut', label: t('剪切') },
        { role: 'copy', label: t('复制') },
        { role: 'paste', label: t('粘贴') },
        { role: 'selectAll', label: t('全选') },
      ],
    },
    {
      label: t('播放'),
      submenu: [press('播放选中音乐', 'Enter'), press('暂停 / 继续', 'Space'), press('停止播放', 'Escape')],
    },
    { label: t('显示'), submenu: [{ role: 'toggleFullScreen', label: t('进入全屏') }] },
    { role: 'windowMenu', label: t('窗口') },
  ]
}
