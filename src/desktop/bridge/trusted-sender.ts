import type { Asker, HostWindow } from '../host/host'
import { t } from '../text/localization'

/** Lets nobody through but the top frame of the main window, at the address of our own server. */
export function assertTrustedSender(
  asker: Asker,
  expected: { mainWindow: HostWindow | null; origin: string | undefined },
): HostWindow {
  const { mainWindow, origin } = expected
  if (!mainWindow || mainWindow.destroyed || asker.page !== mainWindow.page || !asker.topFrame) {
    throw new Error(t('拒绝未知窗口请求'))
  }
  if (!URL.canParse(asker.address)) throw new Error(t('拒绝无效来源请求'))
  if (new URL(asker.address).origin !== origin) throw new Error(t('拒绝非本地页面请求'))
  return mainWindow
}
