import type { Operations } from '../bridge/gate'
import type { DesktopContext } from '../context'
import { clipboardOperations } from './clipboard'
import { preventSleep } from './display-sleep'
import { systemVolume } from './system-volume'

/** What the page asks of the computer itself. */
export function systemOperations(context: DesktopContext): Operations {
  const clipboard = clipboardOperations(context.host)
  const volume = systemVolume(context.host.info.platform)
  return {
    'ombrixDesktop.copyText': (_, text) => clipboard.copyText(text),
    'ombrixDesktop.readCueClipboard': () => clipboard.readCue(),
    'ombrixDesktop.setPreventSleep': (_, enabled) => preventSleep(context, enabled),
    'ombrixDesktop.renewSound': () => context.host.renewSound(),
    'ombrixDesktop.raiseSound': () => context.host.raiseSound(),
    'ombrixDesktop.getSystemVolume': () => volume.get(),
    'ombrixDesktop.setSystemVolume': (_, value) => volume.set(value),
  }
}
