import { METER_FLOOR_DB, meterDisplayLevel } from '#shared/audio/meter-scale'
import { find, setFlag, setText } from '../../common/dom'
import type { DisplayPage } from '../page'
import type { Painter } from './loop'

/** Level, held peak and overload lamp of both channels. A level that is not of now falls to the floor. */
export function meterPainter(page: DisplayPage): Painter {
  const channels = Array.from(document.querySelectorAll<HTMLElement>('.channel'), (channel, at) => {
    const [lamp, level, hold, readout] = ['.lamp', '.level', '.hold', '.readout'].map((part) =>
      find(part, channel),
    )
    return ({ frame, isFresh, age }: Parameters<Painter>[0]) => {
      const now = isFresh ? frame : null
      const db = now?.meterDb[at] ?? METER_FLOOR_DB
      const held = now?.meterHoldDb[at] ?? METER_FLOOR_DB
      level!.style.transform = `scaleY(${meterDisplayLevel(db)})`
      hold!.style.bottom = `${meterDisplayLevel(held) * 100}%`
      setFlag(lamp!, 'lit', (now?.overloadRemainingMs[at] ?? 0) > age)
      setText(readout!, db <= METER_FLOOR_DB ? '−∞' : String(Math.round(db)).replace('-', '−'))
    }
  })
  return (moment) => {
    if (page.shown !== 'monitor' || !page.view.preferences.meters) return
    for (const paint of channels) paint(moment)
  }
}
