import { type Observable, observable } from '#shared/observable'
import { WINDOW_TITLE_END } from '#shared/windows/kinds'
import type { Player } from '../../player/player'
import { focusMainWindow } from '../../windows/keys-follow-hand'
import { openProWindow, type ProWindowView } from '../../windows/pro-window'
import { type OneScreen, readScreens, type Screens } from '../../windows/screens'
import { freeScreen, keepOwnScreen } from './own-screen'

const SIZE = { width: 1200, height: 780 }
const NAME = '多端看板'
const title = (number: number) => `${NAME} ${number}${WINDOW_TITLE_END}`
const middleOf = ({ availLeft, availTop, availWidth, availHeight }: OneScreen) => ({
  x: availLeft + Math.max(0, (availWidth - SIZE.width) / 2),
  y: availTop + Math.max(0, (availHeight - SIZE.height) / 2),
})

export interface Boards {
  /** In the order of their numbers, which are their places in the list. */
  readonly list: Observable<readonly ProWindowView[]>
  openMonitor(): Promise<void>
}

/** The windows around the stage. */
export function createBoards({ ops, scope }: Player, open = openProWindow): Boards {
  const list = observable<readonly ProWindowView[]>([])
  let screens: Screens | null = null
  // Asked before the first click: after a wait the browser may refuse a window.
  void readScreens().then((all) => {
    screens = all
  })

  function replace(views: readonly ProWindowView[]): void {
    list.set(views)
    for (const [at, view] of views.entries()) view.setTitle(title(at + 1))
  }
  scope.add(() => {
    for (const view of list.get()) view.dispose()
  })

  return {
    list,
    async openMonitor() {
      ops.closeSupport()
      const next = title(list.get().length + 1)
      // Over the operator's window it would hide the cards.
      const place = screens && freeScreen(screens, list.get())
      let letGo = () => {}
      const closed = () => {
        letGo()
        replace(list.get().filter((other) => other !== view))
      }
      const middle = place ? middleOf(place) : undefined
      const view = await open('monitor', next, SIZE.width, SIZE.height, closed, middle)
      if (!view) return ops.notify('无法打开多端看板', 'error')
      replace([...list.get(), view])
      if (screens) letGo = keepOwnScreen(view, screens, list.get)
      // Nothing is to be typed there, and the next key may be a cue.
      if (place) focusMainWindow()
    },
  }
}
