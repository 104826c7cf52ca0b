import { type Observable, observable } from '#shared/observable'
import { WINDOW_TITLE_END } from '#shared/windows/kinds'
import type { Player } from '../../player/player'
import { openProWindow, type ProWindowView } from '../../windows/pro-window'

const SIZE = { width: 1200, height: 780 }
const NAME = '多端看板'
const title = (number: number) => `${NAME} ${number}${WINDOW_TITLE_END}`

export interface Boards {
  /** In the order of their numbers, which are their places in the list. */
  readonly list: Observable<readonly ProWindowView[]>
  openMonitor(): Promise<void>
}

/** The windows around the stage. */
export function createBoards({ ops, scope }: Player, open = openProWindow): Boards {
  const list = observable<readonly ProWindowView[]>([])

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
      const view = await open('monitor', next, SIZE.width, SIZE.height, () =>
        replace(list.get().filter((other) => other !== view)),
      )
      if (view) replace([...list.get(), view])
      else ops.notify('无法打开多端看板', 'error')
    },
  }
}
