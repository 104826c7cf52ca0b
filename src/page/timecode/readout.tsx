import { useLayoutEffect, useRef } from 'react'
import type { Observable } from '#shared/observable'
import { t } from '../text/i18n'

/** The running timecode: it is written into its element, and nothing is drawn again. */
export function TimecodeReadout({ source }: { source: Observable<string> }) {
  const element = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const show = () => {
      if (element.current) element.current.textContent = source.get()
    }
    show()
    return source.subscribe(show)
  }, [source])
  return <span ref={element} className="timecode-readout figure" role="timer" aria-label={t('当前时间码')} />
}
