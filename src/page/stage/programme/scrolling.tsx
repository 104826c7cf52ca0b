import { type Dispatch, type RefObject, type SetStateAction, useEffect } from 'react'
import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { Select } from '../../controls/field'
import { byMark, MARK, marked } from '../../marks'
import { t } from '../../text/i18n'
import { startAutoScroll } from './auto-scroll'

const SPEEDS = [
  [12, '慢'],
  [24, '标准'],
  [48, '快'],
] as const

/** How the text passes by itself. */
export interface Scrolling {
  readonly on: boolean
  /** In pixels a second. */
  readonly speed: number
  readonly repeat: boolean
}

export const AT_REST: Scrolling = { on: false, speed: 24, repeat: false }

interface ScrollingProps extends Scrolling {
  /** What holds the text. */
  sheet: RefObject<HTMLElement | null>
  onChange: Dispatch<SetStateAction<Scrolling>>
}

/** For reading along during the show. */
export function ScrollingControls({ sheet, on, speed, repeat, onChange }: ScrollingProps) {
  useEffect(() => {
    const text = on && sheet.current?.querySelector<HTMLElement>(byMark(MARK.noteEditor))
    if (!text) return
    const stop = () => onChange((before) => ({ ...before, on: false }))
    const stopScroll = startAutoScroll(text, { speed, repeat, onEnd: stop })
    // Whoever touches the text reads it himself.
    text.addEventListener('pointerdown', stop)
    return () => {
      stopScroll()
      text.removeEventListener('pointerdown', stop)
    }
  }, [sheet, on, speed, repeat, onChange])
  const change = (patch: Partial<Scrolling>) => onChange((before) => ({ ...before, ...patch }))
  return (
    <footer {...marked(MARK.keyExempt)}>
      <Button icon={on ? 'pause' : 'play'} pressed={on} onClick={() => change({ on: !on })}>
        {t(on ? '暂停滚动' : '自动滚动')}
      </Button>
      <span>{t('速度')}</span>
      <Select
        aria-label={t('速度')}
        value={speed}
        onChange={(event) => change({ speed: Number(event.target.value) })}
      >
        {SPEEDS.map(([pixels, name]) => (
          <option key={pixels} value={pixels}>
            {t(name)}
          </option>
        ))}
      </Select>
      <CheckBox checked={repeat} onChange={() => change({ repeat: !repeat })}>
        {t('循环翻页')}
      </CheckBox>
      <span className="leave soft">
        <kbd>ESC</kbd> {t('关闭')}
      </span>
    </footer>
  )
}
