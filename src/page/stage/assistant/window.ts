import { observable } from '#shared/observable'
import { WINDOW_TITLE_END } from '#shared/windows/kinds'
import type { Player } from '../../player/player'
import { openProWindow, type ProWindowView } from '../../windows/pro-window'

const NAME = '台助反馈'
const SIZE = { width: 640, height: 440 }

/** The window that shows the assistants' answers. It stays open when a delivery is withdrawn or replaced. */
export function createAssistantWindow({ desktop, scope }: Player) {
  const view = observable<ProWindowView | null>(null)
  const failed = observable(false)
  scope.add(() => view.get()?.dispose())

  return {
    view,
    /** The last attempt to open it. */
    failed,
    async popOut(): Promise<void> {
      const open = view.get()
      if (open) {
        open.window.focus()
        void desktop?.ombrixProWindows.command(open.id, 'focus').catch(() => {})
        return
      }
      const title = NAME + WINDOW_TITLE_END
      const opened = await openProWindow('stage-assistant', title, SIZE.width, SIZE.height, () =>
        view.set(null),
      )
      failed.set(!opened)
      // A second click may have come before the first one's window.
      view.get()?.dispose()
      view.set(opened)
    },
  }
}
