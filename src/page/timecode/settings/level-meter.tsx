import { useLayoutEffect, useRef } from 'react'
import { meterDisplayLevel } from '#shared/audio/meter-scale'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'

/** How loud the LTC is that could be read. It follows each frame, and draws nothing again. */
export function LtcInputLevel() {
  const { level } = usePlayer().timecode.chase
  const bar = useRef<HTMLDivElement>(null)
  const caption = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const show = () => {
      const value = level.get()
      const db = 20 * Math.log10(value)
      bar.current?.style.setProperty('--at', String(100 * meterDisplayLevel(db)))
      bar.current?.setAttribute('aria-valuenow', value.toFixed(2))
      if (caption.current)
        caption.current.textContent = value > 0 ? `${db.toFixed(1)} dBFS` : t('等待有效 LTC')
    }
    show()
    return level.subscribe(show)
  }, [level])
  return (
    <div className="list-choice">
      <span>{t('解码信号电平')}</span>
      {/* biome-ignore lint/a11y/useSemanticElements: the browser draws its own meter element */}
      <div
        ref={bar}
        className="progress"
        role="meter"
        aria-label={t('LTC 输入电平')}
        aria-valuemin={0}
        aria-valuemax={1}
        aria-valuenow={0}
      >
        <i />
      </div>
      <span ref={caption} className="figure soft" />
    </div>
  )
}
