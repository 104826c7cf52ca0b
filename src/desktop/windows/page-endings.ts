import type { HostWindow, PageId } from '../host/host'
import type { Log } from '../storage/state-storage'
import { t } from '../text/localization'

/** How a page can go: its window closes, it begins another document, or its process ends. */
export type PageEnd = 'closed' | 'documentStart' | 'pageGone'

/** What depends on a live page and has to stop without it. */
export interface PageEnding {
  on: readonly PageEnd[]
  run(page: PageId): unknown
  /** The log's text for a failure; without one it is of no interest. */
  failure?: string
}

export function installPageEndings(window: HostWindow, endings: readonly PageEnding[], log: Log): void {
  for (const { on, run, failure } of endings) {
    const end = async () => {
      try {
        await run(window.page)
      } catch (error) {
        if (failure) log(t(failure), error)
      }
    }
    for (const event of on) window.on(event, () => void end())
  }
}
