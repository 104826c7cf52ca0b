import type { PlayerCore } from '../core/core'
import type { Person } from '../core/moments'
import type { SelectionRecord } from '../core/state'
import { UNSEEN_MS } from './who-wins'

/** More choices than anybody makes on a slow network between a tap and its arrival. */
const REMEMBERED = 20

interface Choice {
  readonly by: Person
  readonly at: number
  readonly before: SelectionRecord
  readonly selection: SelectionRecord
}

/** Answers what somebody saw selected when he gave a command: without what another one had chosen just then or since. */
export function seenSelection({ env, store, moments }: PlayerCore) {
  let choices: readonly Choice[] = []
  moments.on('selected', ({ by, before }) => {
    const choice = { by, at: env.now(), before, selection: store.get().selection }
    choices = [choice, ...choices].slice(0, REMEMBERED)
  })

  /** `since`: choices before it count for everybody. */
  return (person: Person, at: number, since = Number.NEGATIVE_INFINITY): SelectionRecord => {
    let { selection } = store.get()
    for (const choice of choices) {
      const isSeen = choice.by === person || at - choice.at >= UNSEEN_MS || choice.at <= since
      if (isSeen || choice.selection !== selection) break
      selection = choice.before
    }
    return selection
  }
}
