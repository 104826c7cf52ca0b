import type { PageEnv } from '../env'

/** A window that is busy or about to be hidden may draw no frame for long. */
const NO_FRAME_MS = 80

/**
 * Completes after the page has painted what is there now. A hidden window paints nothing, and nobody
 * waits for it then.
 */
export function afterProjectPaint(env: Pick<PageEnv, 'visible' | 'frame' | 'timer'>): Promise<void> {
  return new Promise((resolve) => {
    if (!env.visible()) {
      env.timer(0, resolve)
      return
    }
    const finish = () => {
      stopWaiting()
      cancelFrame()
      resolve()
    }
    // The frame callback runs before the painting; the task after it runs behind it.
    const cancelFrame = env.frame(() => env.timer(0, finish))
    const stopWaiting = env.timer(NO_FRAME_MS, finish)
  })
}
