import type { DesktopContext } from '../context'
import type { HostWindow } from '../host/host'
import { t } from '../text/localization'

const FAILURE_PAGE = '/__ombrix_error'
const CANCELLED = -3

/** The dead page's process is given this time to be cleared away. */
const AFTER_PAGE_GONE_MS = 300

type Shared = Pick<DesktopContext, 'server' | 'log'>

function showLoadFailure({ server, log }: Shared, window: HostWindow, detail: string): void {
  if (window.destroyed || !server) return
  const address = `${server.origin}${FAILURE_PAGE}?detail=${encodeURIComponent(detail)}`
  window.load(address).catch((error) => log(t('无法显示启动故障页面'), error))
}

/** A page that can't load or has died gives way to one that says why. */
export function installLoadFailurePage(context: Shared, window: HostWindow): void {
  const { log } = context
  window.on('loadFailed', ({ code, description, address, topFrame }) => {
    if (!topFrame || code === CANCELLED || address.includes(FAILURE_PAGE)) return
    log(t('页面加载失败 ({0}) {1}: {2}', [code, description, address]))
    showLoadFailure(context, window, t('{0}（错误 {1}）', [description, code]))
  })
  window.on('pageGone', ({ reason, exitCode }) => {
    log(t('渲染进程退出：{0}，exitCode={1}', [reason, exitCode]))
    if (reason === 'clean-exit') return
    setTimeout(
      () => showLoadFailure(context, window, t('播放器界面异常退出：{0}', [reason])),
      AFTER_PAGE_GONE_MS,
    )
  })
  window.on('unresponsive', () => log(t('渲染进程无响应')))
}
