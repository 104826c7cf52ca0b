/*
 * Writes both clocks and marks the last seconds of a playing track. Each painting turns the
 * moment's elapsed or remaining time into text, as the preferences ask, and reports the text's
 * width to the fit, which chooses the size of the digits.
 */
import { find, setFlag, setText } from '../../common/dom'
import { clockParts } from '../../common/monitor-math'
import type { ClockFit, ClockName } from '../fit'
import type { DisplayPage } from '../page'
import type { Painter } from './loop'

const ENDING_SECONDS = 15
/** The small figures of a fraction are together as wide as this many large ones. */
const FRACTION_UNITS = 0.9

/** The two large clocks, and the warning before the end. */
export function clockPainter(page: DisplayPage, fit: ClockFit): Painter {
  // The elements are looked up once; the function returned is what runs at each painting.
  const paintClock = (name: ClockName) => {
    const clock = find(`[data-clock="${name}"]`)
    const [whole, fraction, label] = [find('.whole', clock), find('small', clock), find('.label', clock)]
    return (elapsed: number, remaining: number) => {
      const { preferences } = page.view
      const countsDown = preferences[name] === 'remaining'
      const parts = clockParts(countsDown ? remaining : elapsed, preferences.precise, countsDown)
      setText(whole, parts.whole)
      setText(fraction, parts.fraction)
      setText(label, page.t(countsDown ? '剩余时间' : '已播放'))
      // Five large characters count as 5, or 5.9 with a fraction. The fit ignores an unchanged
      // width, so reporting it each time costs no new layout.
      fit.measure(name, parts.whole.length + (preferences.precise ? FRACTION_UNITS : 0))
    }
  }
  const clocks = [paintClock('primary'), paintClock('secondary')]
  const root = find('#page')
  return ({ frame, elapsed, remaining }) => {
    for (const paint of clocks) paint(elapsed, remaining)
    // Exactly 15 seconds still counts as ending. Without a frame the remaining time is 0, and the
    // check for playing keeps the warning off.
    setFlag(root, 'ending', frame?.isPlaying === true && remaining <= ENDING_SECONDS)
  }
}
