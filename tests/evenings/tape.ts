import { mtcQuarterFramesAt } from '#shared/timecode/mtc'
import type { ManualClock } from '../../src/page/testing/clock'

const RATE = 25
const PIECE_MS = 10
/** The time at which the show begins on the tape. */
const SHOW_SECONDS = 3600

/** A machine beside the stage whose timecode comes by MIDI, with holes where its cable is loose. */
export function createTape({ now, timer }: ManualClock, send: (...bytes: number[]) => void) {
  let stop = () => {}
  let begun = { at: 0, from: 0 }
  let changedAt = 0
  let isHeard = false
  const position = () => begun.from + (now() - begun.at) / 1000

  function run(seconds: number, hole: { from: number; until: number }): void {
    const passed = (now() - begun.at) / 1000
    const sounds = passed < seconds && (passed < hole.from || passed > hole.until)
    if (sounds !== isHeard) changedAt = now()
    isHeard = sounds
    if (passed > seconds) return
    const pieces = mtcQuarterFramesAt(SHOW_SECONDS + position(), RATE)
    for (const [at, piece] of pieces.entries()) if (sounds) timer(at * PIECE_MS, () => send(...piece))
    stop = timer(pieces.length * PIECE_MS, () => run(seconds, hole))
  }

  return {
    /** Rolls for so long, from this place of the show on. */
    roll(from: number, seconds: number, hole = { from: 0, until: 0 }) {
      stop()
      begun = { at: now(), from }
      changedAt = now()
      run(seconds, hole)
    },
    /** In seconds of the show. */
    position,
    isHeard: () => isHeard,
    /** Milliseconds since its signal has come, gone or jumped. */
    steadyFor: () => now() - changedAt,
  }
}
