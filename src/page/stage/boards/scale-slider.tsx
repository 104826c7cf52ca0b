import { Slider } from '../../controls/slider'
import { t } from '../../text/i18n'

interface ScaleSliderProps {
  /** A source text. */
  label: string
  /** In percent. */
  value: number
  onChange: (percent: number) => void
}

/** Sets one of the sizes that each board has for itself. */
export function ScaleSlider({ label, value, onChange }: ScaleSliderProps) {
  return (
    <Slider
      aria-label={t(label)}
      aria-valuetext={`${value}%`}
      min={80}
      max={200}
      step={5}
      value={value}
      onChange={onChange}
    />
  )
}
