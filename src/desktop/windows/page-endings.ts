import type { HostWindow, PageId } from '../host/host'
import type { Log } from '../storage/state-storage'
import { t } from '../text/localization'

/** How a page can go: its window closes, it begins another document, or its process ends. */
const PAGE_ENDS = ['closed', 'documentStart', 'pageGone'] as const
export type PageEnd = (typeof PAGE_ENDS)[number]

/** What depends on a live page and has to stop without it. */
export interface PageEnding {
  on: readonly PageEnd[]
  run(page: PageId): unknown
  /** The log's text for a failure; without one it is of no interest. */
  failure?: string
}

export function installPageEndings(window: HostWindow, endings: () => readonly PageEnding[], log: Log): void {
  const end = async ({ run, failure }: PageEnding) => {
    try {
      await run(window.page)
    } catch (error) {
      if (failure) log(t(failure), error)
    }
  }
  for (const event of PAGE_ENDS) {
    window.on(event, () => {
      for (const ending of endings()) if (ending.on.includes(event)) void end(ending)
    })
  }
}
