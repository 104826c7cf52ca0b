/** The system moves the window away with care. */
const LIMIT_MS = 3_000

/**
 * While the main window fills the screen on macOS, the browser would make a tab of each further one: they would lie
 * over each other, below an address bar.
 */
export async function leaveFullScreen(): Promise<void> {
  const bridge = window.ombrixDesktop
  if (bridge?.platform !== 'darwin') return
  const fills = matchMedia('(display-mode: fullscreen)')
  if (!fills.matches) return
  const left = new Promise<void>((resolve) => {
    fills.addEventListener('change', () => resolve(), { once: true })
    setTimeout(resolve, LIMIT_MS)
  })
  // Refused, it opens as a tab, which is better than not at all.
  await bridge.toggleFullScreen().then(
    () => left,
    () => {},
  )
}
