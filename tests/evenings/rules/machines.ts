import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Rule } from './rule'

const FOLLOWS_MS = 1000
/** Until then, the signal may come back. */
const LOST_MS = 1500
const ANSWERS_MS = 6000

/** What steers the show by itself is obeyed. */
export const MACHINES: readonly Rule[] = [
  {
    name: 'a card that leaves its timecode',
    passes: 500,
    watch: ({ player }, { tape }) => {
      const { chase } = player.timecode
      /** It has gone along with the timecode, and not only waited for it. */
      let hasFollowed = false
      return () => {
        const id = chase.trackId.get()
        const card = player.library.track(id ?? '')
        if (chase.state.get() !== 'armed') hasFollowed = false
        const deck = player.ops.readDecks().find((one) => one.id === id)
        // Its decoder may have to wait for data, and an earlier stop of it fades to its end.
        const isHeldUp = deck?.phase === 'stalled' || deck?.stop
        if (chase.state.get() !== 'armed' || !card || isHeldUp) return false
        const due = cueStart(card) + tape.position()
        const sounds = deck?.phase === 'sounding'
        if (!tape.isHeard()) {
          const isLost = tape.steadyFor() > LOST_MS
          return (
            hasFollowed && isLost && sounds && player.control.settings.get().value.lossBehavior !== 'continue'
          )
        }
        if (tape.steadyFor() < FOLLOWS_MS || due < cueStart(card) || due > cueEnd(card) - 0.5) return false
        const isThere = sounds && Math.abs(deck.position - due) < 0.2
        hasFollowed ||= isThere
        return !isThere && `${id} ${deck?.phase} at ${deck?.position.toFixed(2)}, not at ${due.toFixed(2)}`
      }
    },
  },
  {
    name: 'a plan without an answer',
    passes: 0,
    watch:
      ({ player, scheduler }) =>
      () =>
        scheduler
          .status()
          .history.some(({ status, at }) => status === 'sent' && at < player.env.wallClock() - ANSWERS_MS),
  },
]
