import { type ComponentProps, type CSSProperties, useEffect, useState } from 'react'
import { frame } from '../frames'
import './slider.css'

interface SliderProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max' | 'onChange'> {
  value: number
  min?: number
  max?: number
  onChange: (value: number) => void
}

export function Slider({ value, min = 0, max = 100, onChange, className, style, ...rest }: SliderProps) {
  const [shown, setMoved] = useMoved(value)
  const at = ((shown - min) / (max - min)) * 100
  return (
    <input
      {...rest}
      type="range"
      className={['slider', className].filter(Boolean).join(' ')}
      style={{ '--at': at, ...style } as CSSProperties}
      min={min}
      max={max}
      value={shown}
      onChange={(event) => {
        setMoved(event.target.valueAsNumber)
        onChange(event.target.valueAsNumber)
      }}
    />
  )
}

/**
 * Where the hand has put the slider, until its owner answers: that is drawn with the next frame, and a step that
 * comes before would begin again at the old value.
 */
function useMoved(value: number): readonly [shown: number, setMoved: (to: number) => void] {
  const [moved, setMoved] = useState<{ from: number; to: number } | null>(null)
  useEffect(() => (moved ? frame(() => setMoved(null)) : undefined), [moved])
  // The frame is late for a slider in a further window: the main window draws none while it is minimised.
  if (moved && moved.from !== value) setMoved(null)
  return [moved?.from === value ? moved.to : value, (to) => setMoved({ from: value, to })]
}
