import type { HostWindow } from '../host/host'

/**
 * Windows forgets which parts of a page drag the window when the window comes back from another state.
 * The page then marks them anew.
 */
export function installWindowDragRecovery(window: HostWindow, platform: string, recover: () => void): void {
  if (platform !== 'win32') return
  for (const change of ['restore', 'show', 'maximise', 'unmaximise', 'fullScreen'] as const) {
    window.on(change, recover)
  }
}
