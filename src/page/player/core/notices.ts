import type { Stop } from '#shared/scope'
import type { PlayerCore } from './core'
import type { NoticeOps } from './ops'

type Kind = 'info' | 'error'

const SHOWN_MS = { info: 4500, error: 8000 }
/** Nobody has read an error that another one covers so soon. */
const UNREAD_MS = 1000
const FIELD = { info: 'infoNotice', error: 'errorNotice' } as const

/** One message of each kind at a time; the newest takes the place of the one before. */
export function createNotices({ store, env, scope }: PlayerCore): NoticeOps {
  const timers: Record<Kind, Stop | null> = { info: null, error: null }
  /** Comes back after each error that is told meanwhile. */
  let lasting: string | null = null
  /** Comes back once: one pulled cable can end several things. */
  let unread: string | null = null
  let errorAt = Number.NEGATIVE_INFINITY
  scope.add(() => {
    timers.info?.()
    timers.error?.()
  })

  function show(message: string, kind: Kind): void {
    timers[kind]?.()
    store.set({ [FIELD[kind]]: message })
    timers[kind] = env.timer(SHOWN_MS[kind], () => end(kind))
    if (kind === 'error') errorAt = env.now()
  }

  function end(kind: Kind): void {
    timers[kind]?.()
    timers[kind] = null
    const covered = unread
    if (kind === 'info') store.set({ infoNotice: null })
    else if (covered === null) store.set({ errorNotice: lasting })
    else {
      unread = null
      show(covered, 'error')
    }
  }

  return {
    notify(message, kind = 'info') {
      if (kind === 'lasting') {
        lasting = message
        return end('error')
      }
      const before = store.get().errorNotice
      const wasRead = before === lasting || env.now() - errorAt >= UNREAD_MS
      if (kind === 'error' && !wasRead) unread = before
      if (unread === message) unread = null
      show(message, kind)
    },
    closeNotice(kind) {
      if (store.get()[FIELD[kind]] === lasting) lasting = null
      end(kind)
    },
  }
}
