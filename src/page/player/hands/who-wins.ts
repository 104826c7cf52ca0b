/**
 * Who wins when several people act at once: the operator at his keys, somebody beside him at the pads, others with
 * phones on a slow network. The newest command wins, but each means what its sender saw when he gave it:
 *
 * - What somebody else has just done isn't done once more: play and pause in `play-together.ts`, the next card in
 *   `step-together.ts`, a key beside a pad in `control/two-devices.ts`.
 * - Who steps just as a plan begins goes on from what played before: `step-together.ts`.
 * - What somebody else has selected just then isn't what a key or a tap means: `seen-selection.ts`.
 * - What a phone has sent before the operator's newer word starts and pauses nothing after it: `overtaking.ts`.
 */

/** So soon after one person's command, no other one has seen what came of it: he still means what was there before. */
export const UNSEEN_MS = 500

/** The whole hall hears that everything stops. Who taps so soon after it had made up his mind before. */
export const REACTION_MS = 300
