import type { ManualClock } from '../../src/page/testing/clock'
import type { Computer } from './computer'

/** What happens during an evening, in lines for whoever looks for the cause of a fault. */
export interface Diary {
  readonly lines: readonly string[]
  note(text: string): void
  /** Writes down what a computer does by itself. */
  follow(computer: Computer): void
}

export function openDiary(clock: ManualClock): Diary {
  const lines: string[] = []
  const note = (text: string) => void lines.push(`${(clock.now() / 1000).toFixed(2).padStart(7)} ${text}`)
  return {
    lines,
    note,
    follow({ name, player: { moments, store, sync } }) {
      const tell = (text: string) => note(`    ${name} ${text}`)
      moments.on('command', ({ kind, by, cards }) =>
        tell(`${kind} ${cards.map(({ id }) => id).join()} by ${by}`),
      )
      for (const name of ['starting', 'sounding', 'ended', 'stopped'] as const) {
        moments.on(name, ({ id }) => tell(`${name} ${id}`))
      }
      for (const notice of ['infoNotice', 'errorNotice'] as const) {
        store.watch(
          (state) => state[notice],
          (text) => text && tell(`says ${text}`),
        )
      }
      let state = sync.state.get().follow
      sync.state.subscribe(() => {
        const { follow } = sync.state.get()
        if (follow !== state) tell(`is ${follow}`)
        state = follow
      })
    },
  }
}
