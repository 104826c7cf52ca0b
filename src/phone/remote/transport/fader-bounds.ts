import { clamp } from '#shared/values'

const MARGIN = 8
const HIGHEST = 420

/** Where the fader stands in the prompter: below the page's head, and never over the Pause button. Heights in px. */
export function promptFaderBounds(headBottom: number, pauseTop: number, column: number) {
  const highest = Math.max(MARGIN, headBottom + MARGIN)
  const bottom = Math.min(column - MARGIN, pauseTop - MARGIN)
  const height = clamp(bottom - highest, 0, HIGHEST)
  return { top: Math.max(highest, bottom - height), height }
}
