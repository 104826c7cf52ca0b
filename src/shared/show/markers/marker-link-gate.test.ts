/*
 * Plays short series of clock samples through a fresh gate and compares what fired, and which link
 * time is next, with a table. Each row gives the link times, the way the pass begins, and the
 * samples in order.
 */
import { expect, it } from 'vitest'
import { MarkerLinkGate, type MarkerLinkSample } from './marker-link-gate'

/**
 * A playing sample in the first cycle with a cue range of 0 to 10; a row names only what differs.
 */
const at = (position: number, fields: Partial<MarkerLinkSample> = {}): MarkerLinkSample => ({
  playSession: 1,
  seekEpoch: 0,
  cycle: 0,
  position,
  playing: true,
  cueIn: 0,
  cueOut: 10,
  ...fields,
})

/** Begins at the first sample, steps through the others and names what fired: time, or time/cycle. */
function fired(
  times: number[],
  policy: 'start' | 'resume',
  first: MarkerLinkSample,
  ...steps: MarkerLinkSample[]
) {
  const gate = new MarkerLinkGate()
  const links = times.map((time) => ({ time, targetId: 'x' }))
  // `begin` stands first because array entries are evaluated in order, and `advance` needs a
  // previous sample to measure from.
  const results = [gate.begin(first, links, policy), ...steps.map((sample) => gate.advance(sample, links))]
  // Cycle 0 is left out of the name, so "9.9 0/1" means 9.9 in the first cycle, then 0 in the
  // next. Only the last result gives `next`.
  return {
    fired: results
      .flatMap(({ triggers }) => triggers.map(({ time, cycle }) => (cycle ? `${time}/${cycle}` : `${time}`)))
      .join(' '),
    next: results.at(-1)!.nextTime,
  }
}

// In the paused row, the link at 2 isn't made up for later: the paused sample at 3 becomes the
// previous one, so the step to 4 looks only at times after 3.
it.each<[string, number[], 'start' | 'resume', MarkerLinkSample[], string, number | null]>([
  ['a fresh start fires what lies at its position', [0, 2], 'start', [at(0)], '0', 2],
  ['a resume does not', [0, 2], 'resume', [at(0)], '', 2],
  [
    'each is passed once, also when the clock goes back',
    [1, 2, 3],
    'resume',
    [at(1), at(3), at(2.5), at(3.5)],
    '2 3',
    null,
  ],
  [
    'a loop fires the tail of the old cycle, then the head of the new one',
    [0, 0.2, 5, 9.9],
    'resume',
    [at(9.8), at(0.3, { cycle: 1 })],
    '9.9 0/1 0.2/1',
    5,
  ],
  [
    'two cycles at once fire only the head of the last',
    [0.2, 9.9],
    'resume',
    [at(9.8), at(0.3, { cycle: 2 })],
    '0.2/2',
    9.9,
  ],
  [
    'a seek fires nothing, not even at its destination',
    [2, 4, 5],
    'resume',
    [at(1), at(4, { seekEpoch: 1 }), at(6, { seekEpoch: 1 })],
    '5',
    null,
  ],
  [
    'a new cue range fires nothing',
    [2, 4],
    'resume',
    [at(1), at(3, { cueIn: 1 }), at(5, { cueIn: 1 })],
    '4',
    null,
  ],
  [
    'links outside the cue range are not there',
    [0.5, 9],
    'start',
    [at(1, { cueIn: 1, cueOut: 8 }), at(8, { cueIn: 1, cueOut: 8 })],
    '',
    null,
  ],
  ['a paused clock fires nothing', [2], 'resume', [at(1), at(3, { playing: false }), at(4)], '', null],
  ['an unusable sample ends the pass', [2], 'resume', [at(1), at(Number.NaN), at(3)], '', null],
])('%s', (_, times, policy, [first, ...steps], result, next) => {
  expect(fired(times, policy, first!, ...steps)).toEqual({ fired: result, next })
})
