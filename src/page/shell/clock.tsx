import { memo, useEffect, useRef } from 'react'
import { twoDigits } from '#shared/text/time'
import { useWindowVisible } from '../windows/window-visibility'

/** Hours and minutes, and seconds when asked, on the 24-hour clock. */
function formatClock(time: Date, showSeconds = false): string {
  const parts = [time.getHours(), time.getMinutes(), ...(showSeconds ? [time.getSeconds()] : [])]
  return parts.map(twoDigits).join(':')
}

/** The time of day. It writes to its own element, so that nothing around it is drawn again. */
export const Clock = memo(function Clock({ showSeconds = false }: { showSeconds?: boolean }) {
  const face = useRef<HTMLTimeElement>(null)
  const visible = useWindowVisible()

  useEffect(() => {
    if (!visible) return
    let timer = 0
    const tick = () => {
      const now = new Date()
      if (face.current) face.current.textContent = formatClock(now, showSeconds)
      timer = window.setTimeout(tick, 1000 - now.getMilliseconds())
    }
    tick()
    return () => window.clearTimeout(timer)
  }, [visible, showSeconds])

  return (
    <time className="figure" ref={face}>
      {formatClock(new Date(), showSeconds)}
    </time>
  )
})
