import { useCallback, useSyncExternalStore } from 'react'

/** Whether a further window fills its screen, by its own word or by that of the platform. */
export function useFullScreen({ document: page }: Window): boolean {
  const subscribe = useCallback(
    (changed: () => void) => {
      const observer = new MutationObserver(changed)
      observer.observe(page.documentElement, { attributeFilter: ['data-pro-window-fullscreen'] })
      page.addEventListener('fullscreenchange', changed)
      return () => {
        observer.disconnect()
        page.removeEventListener('fullscreenchange', changed)
      }
    },
    [page],
  )
  return useSyncExternalStore(
    subscribe,
    () => page.documentElement.dataset.proWindowFullscreen === 'true' || page.fullscreenElement !== null,
  )
}
