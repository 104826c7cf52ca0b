import type { DesktopHost, HostWindow } from '../host/host'

/** Some systems report the state of a window late after it was restored, or not at all. */
const LATER_MS = [75, 250, 750]

export function isWindowVisible(window: HostWindow | null): boolean {
  return window !== null && !window.destroyed && window.visible && !window.minimised
}

/**
 * Tells the page whether anybody can see it. Its timers run at full speed while it is hidden, so by itself
 * it could not know.
 */
export function installWindowVisibility(
  window: HostWindow,
  power: DesktopHost['power'],
  publish: (visible: boolean) => void,
): void {
  let timers: NodeJS.Timeout[] = []
  const report = () => {
    if (!window.destroyed) publish(isWindowVisible(window))
  }
  const cancel = () => {
    for (const timer of timers) clearTimeout(timer)
    timers = []
  }
  const reportNow = () => {
    cancel()
    report()
  }
  const reportRepeatedly = () => {
    reportNow()
    timers = LATER_MS.map((ms) => setTimeout(report, ms))
  }

  for (const change of ['restore', 'show', 'focus', 'maximise', 'unmaximise', 'loaded'] as const) {
    window.on(change, reportRepeatedly)
  }
  for (const change of ['minimise', 'hide'] as const) window.on(change, reportNow)
  const stopPower = power.on('resume', reportRepeatedly)
  window.on('closed', () => {
    cancel()
    stopPower()
  })
}
