/**
 * Keeps the screen on by the browser's own means, which fit every desktop. The browser lets go whenever the
 * window is hidden, so it is asked again when the window is back.
 */
export function createScreenWake(): (wanted: boolean) => void {
  let wanted = false
  let lock: WakeLockSentinel | null = null

  const update = async () => {
    if (!wanted) {
      await lock?.release()
    } else if (!lock && document.visibilityState === 'visible') {
      lock = await navigator.wakeLock.request('screen')
      lock.addEventListener('release', () => {
        lock = null
      })
      if (!wanted) await lock.release()
    }
  }
  const follow = () => void update().catch(() => {})
  document.addEventListener('visibilitychange', follow)
  return (next) => {
    wanted = next
    follow()
  }
}
