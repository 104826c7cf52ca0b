import type { DesktopContext } from '../context'

/** Keeps the screen on while the show lock is on. */
export function preventSleep(
  context: Pick<DesktopContext, 'host' | 'displayBlocker'>,
  enabled: unknown,
): { active: boolean } {
  if (enabled === true && !context.displayBlocker) {
    context.displayBlocker = context.host.power.block('display')
  } else if (enabled !== true) {
    context.displayBlocker?.release()
    context.displayBlocker = null
  }
  return { active: context.displayBlocker?.active === true }
}
