import type { Stop } from '#shared/scope'
import type { PlayerCore } from './core'
import type { NoticeOps } from './ops'

const SHOWN_MS = { info: 4500, error: 8000 }
const FIELD = { info: 'infoNotice', error: 'errorNotice' } as const

/** One message of each kind at a time; the newest takes the place of the one before. */
export function createNotices({ store, env, scope }: PlayerCore): NoticeOps {
  const timers: Record<keyof typeof SHOWN_MS, Stop | null> = { info: null, error: null }
  /** Comes back after each error that is told meanwhile. */
  let lasting: string | null = null
  scope.add(() => {
    timers.info?.()
    timers.error?.()
  })

  function end(kind: keyof typeof SHOWN_MS): void {
    timers[kind]?.()
    timers[kind] = null
    store.set({ [FIELD[kind]]: kind === 'error' ? lasting : null })
  }
  return {
    notify(message, kind = 'info') {
      if (kind === 'lasting') {
        lasting = message
        return end('error')
      }
      timers[kind]?.()
      store.set({ [FIELD[kind]]: message })
      timers[kind] = env.timer(SHOWN_MS[kind], () => end(kind))
    },
    closeNotice(kind) {
      if (store.get()[FIELD[kind]] === lasting) lasting = null
      end(kind)
    },
  }
}
