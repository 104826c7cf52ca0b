import { Scope, type Stop } from '#shared/scope'
import { focusMainWindow } from '../../windows/keys-follow-hand'
import { fullscreenProWindow, type ProWindowView } from '../../windows/pro-window'
import { isSameScreen, type OneScreen, type Screens, screenOf } from '../../windows/screens'
import { isFullScreen, watchFullScreen } from './use-full-screen'

/** The first screen beside the operator's own that no board is on yet. */
export const freeScreen = (
  { screens, currentScreen }: Screens,
  boards: readonly ProWindowView[],
): OneScreen | undefined =>
  screens.find(
    (one) =>
      !isSameScreen(one, currentScreen) &&
      !boards.some(({ window: board }) => isSameScreen(one, screenOf(board))),
  )

/**
 * Looks after a board that fills a screen of its own. When the cable of that screen comes loose, the system moves the
 * board to the operator's, and some desktops let nothing in front of it there. It is put away then, and fills the next
 * screen that comes.
 */
export function keepOwnScreen(
  view: ProWindowView,
  all: Screens,
  boards: () => readonly ProWindowView[],
): Stop {
  const { window: board } = view
  let state: 'free' | 'fills its screen' | 'waits for a screen' | 'comes back' = 'free'
  /** How many screens there were while it filled its own. */
  let among = 0

  function settle(): void {
    const count = all.screens.length
    const filled = state === 'fills its screen'
    if (isFullScreen(board)) {
      if (!isSameScreen(screenOf(board), all.currentScreen)) {
        // The screen may have gone before the board has left it.
        among = filled ? Math.max(among, count) : count
        if (state === 'comes back') focusMainWindow()
        state = 'fills its screen'
      } else if (filled && count < among) {
        state = 'waits for a screen'
        window.ombrixProWindows?.command(view.id, 'minimise').catch(() => {})
      }
      return
    }
    if (filled) state = 'free'
    if (state !== 'waits for a screen') return
    const place = freeScreen(
      all,
      boards().filter((other) => other !== view),
    )
    if (!place) return
    state = 'comes back'
    board.moveTo(place.availLeft, place.availTop)
    fullscreenProWindow(view).catch(() => {})
  }

  const scope = new Scope()
  const own = screenOf(board)
  all.addEventListener('screenschange', settle)
  scope.add(() => all.removeEventListener('screenschange', settle))
  own.addEventListener('change', settle)
  scope.add(() => own.removeEventListener('change', settle))
  scope.add(watchFullScreen(board, settle))
  return () => scope.dispose()
}
