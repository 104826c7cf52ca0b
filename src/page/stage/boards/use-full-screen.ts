import { useCallback, useSyncExternalStore } from 'react'
import type { Stop } from '#shared/scope'

/** Whether a further window fills its screen, by its own word or by that of the platform. */
export const isFullScreen = ({ document: page }: Window): boolean =>
  page.documentElement.dataset.proWindowFullscreen === 'true' || page.fullscreenElement !== null

export function watchFullScreen({ document: page }: Window, changed: () => void): Stop {
  const observer = new MutationObserver(changed)
  observer.observe(page.documentElement, { attributeFilter: ['data-pro-window-fullscreen'] })
  page.addEventListener('fullscreenchange', changed)
  return () => {
    observer.disconnect()
    page.removeEventListener('fullscreenchange', changed)
  }
}

export function useFullScreen(view: Window): boolean {
  const subscribe = useCallback((changed: () => void) => watchFullScreen(view, changed), [view])
  return useSyncExternalStore(subscribe, () => isFullScreen(view))
}
