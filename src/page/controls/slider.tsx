import type { ComponentProps, CSSProperties } from 'react'
import './slider.css'

interface SliderProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max' | 'onChange'> {
  value: number
  min?: number
  max?: number
  onChange: (value: number) => void
}

export function Slider({ value, min = 0, max = 100, onChange, className, style, ...rest }: SliderProps) {
  const at = ((value - min) / (max - min)) * 100
  return (
    <input
      {...rest}
      type="range"
      className={['slider', className].filter(Boolean).join(' ')}
      style={{ '--at': at, ...style } as CSSProperties}
      min={min}
      max={max}
      value={value}
      onChange={(event) => onChange(event.target.valueAsNumber)}
    />
  )
}
