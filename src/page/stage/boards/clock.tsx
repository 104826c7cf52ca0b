import { type CSSProperties, memo } from 'react'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { ClockKind } from './choices'

const WIDE = { '--monitor-clock-units': 6 } as CSSProperties
const NARROW = { '--monitor-clock-units': 5 } as CSSProperties

interface BoardClockProps {
  kind: ClockKind
  precise: boolean
  large?: boolean
}

/** One clock of a board. React draws its frame; the painter writes the figures. */
export const BoardClock = memo(function BoardClock({ kind, precise, large = false }: BoardClockProps) {
  useUiPreferences()
  const mark = kind === 'remaining' ? { 'data-monitor-remaining': '' } : { 'data-monitor-elapsed': '' }
  return (
    <div className={large ? 'board-clock large' : 'board-clock'} role="timer">
      <span className="board-label">{t(kind === 'remaining' ? '剩余时间' : '已播放')}</span>
      {/* Another set of parts is another element: what the painter has written goes with the old one. */}
      <strong key={`${kind} ${precise}`} {...mark} className="digits figure" style={large ? WIDE : NARROW}>
        <span data-clock-whole="">00:00</span>
        {precise && (
          <small className="figure" data-clock-fraction="">
            .000
          </small>
        )}
      </strong>
    </div>
  )
})
