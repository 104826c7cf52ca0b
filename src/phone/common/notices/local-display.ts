import type { MonitorNotice } from '#shared/stage/notice'
import { keptInTab } from '../storage'

/** Which notice this screen has put away. Computer and other screens go on showing it. */
export interface LocalDisplay {
  visible(notice: MonitorNotice | null): MonitorNotice | null
  dismiss(id: string): void
}

export function createLocalDisplay(): LocalDisplay {
  const key = `ombrix-notice-hidden-v1:${location.pathname}`
  let hidden = keptInTab.read(key)
  return {
    visible: (notice) => (notice && notice.id !== hidden ? notice : null),
    dismiss(id) {
      if (!id) return
      hidden = id
      keptInTab.write(key, id)
    },
  }
}
