import type { Session } from '../browser/connection'

/** Tells the watcher beside each page whether the screen has to stay on. */
export class ScreenWake {
  #holders = 0
  /** Where the watcher of each page runs at present. */
  #watchers = new Map<Session, number>()

  watcherStands(session: Session, context: number): void {
    this.#watchers.set(session, context)
    if (this.#holders > 0) tell(session, context, true)
  }

  pageEnded(session: Session): void {
    this.#watchers.delete(session)
  }

  hold(): () => void {
    this.#change(1)
    let held = true
    return () => {
      if (held) this.#change(-1)
      held = false
    }
  }

  #change(by: number): void {
    const before = this.#holders > 0
    this.#holders += by
    const now = this.#holders > 0
    if (before === now) return
    for (const [session, context] of this.#watchers) tell(session, context, now)
  }
}

function tell(session: Session, contextId: number, on: boolean): void {
  session.call('Runtime.evaluate', { expression: `keepScreenOn(${on})`, contextId }).catch(() => {})
}
