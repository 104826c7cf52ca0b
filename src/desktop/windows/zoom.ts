import type { HostWindow } from '../host/host'
import type { Log } from '../storage/state-storage'
import { t } from '../text/localization'

/** Up to this content size the interface has its plain size; beyond it, it grows with the window. */
const PLAIN = { width: 1920, height: 1080 }
const LARGEST = 2

const SETTLE_MS = 80

/** Below this difference a new factor only makes the picture jump. */
const NOTICEABLE = 0.005

/** The page's zoom on a screen so large that plain sizes would be unreadable from the desk; 1 is 100 percent. */
function calculateAdaptiveZoom(width: number, height: number): number {
  const room = Math.min(width / PLAIN.width, height / PLAIN.height)
  return Math.min(LARGEST, Math.max(1, room))
}

/** Keeps the page readable as the window's size changes. */
export function installHighResolutionAdaptation(window: HostWindow, log: Log): void {
  let applied = 1
  let timer: NodeJS.Timeout | undefined

  const apply = () => {
    if (window.destroyed) return
    const { width, height } = window.contentSize
    const zoom = calculateAdaptiveZoom(width, height)
    if (Math.abs(zoom - applied) < NOTICEABLE) return
    window.setZoom(zoom)
    applied = zoom
    log(t('高分辨率界面适配：{0}×{1}，统一缩放 {2}%', [width, height, Math.round(zoom * 100)]))
  }
  const applySoon = () => {
    clearTimeout(timer)
    timer = setTimeout(apply, SETTLE_MS)
  }

  for (const change of ['resize', 'maximise', 'unmaximise', 'fullScreen'] as const) {
    window.on(change, applySoon)
  }
  window.on('loaded', apply)
  window.on('closed', () => clearTimeout(timer))
  apply()
}
