import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef } from 'react'
import './knob.css'
import { t } from '../text/i18n'
import { type ControlRange, clampControl } from './control-value'
import { NumericValue } from './numeric-value'
import { useFrameChange } from './use-frame-change'

interface KnobProps extends ControlRange {
  label: string
  /** Under the knob. */
  caption: string
  value: number
  unit?: string
  /** What a double click brings back. */
  defaultValue: number
  /** Of the arc and the pointer; the panel's accent without it. */
  color?: string
  scale?: 'linear' | 'log'
  onChange: (value: number) => void
}

interface Drag {
  readonly pointerId: number
  x: number
  y: number
  /** Along the travel, 0 to 1; it keeps what the steps of the value would swallow. */
  position: number
}

/** From one end to the other. */
const TRAVEL_PX = 180
const SIDEWAYS = 0.35
const FINE = 0.15
const SWEEP = 270

const CENTRE = 42
const TRACK_RADIUS = 30

/** An arc around the centre, from the lower end of the travel to a position on it. */
function arc(position: number): string {
  const at = (place: number) => {
    const angle = ((place - 0.5) * SWEEP * Math.PI) / 180
    const [x, y] = [CENTRE + TRACK_RADIUS * Math.sin(angle), CENTRE - TRACK_RADIUS * Math.cos(angle)]
    return `${x.toFixed(2)} ${y.toFixed(2)}`
  }
  const long = position * SWEEP > 180 ? 1 : 0
  return `M ${at(0)} A ${TRACK_RADIUS} ${TRACK_RADIUS} 0 ${long} 1 ${at(position)}`
}

/** The steps that a key turns the knob by. */
function stepsOf({ key, shiftKey }: KeyboardEvent): number {
  const tens = shiftKey ? 1 : 10
  const steps: Record<string, number> = {
    ArrowUp: 1,
    ArrowRight: 1,
    ArrowDown: -1,
    ArrowLeft: -1,
    PageUp: tens,
    PageDown: -tens,
    Home: Number.NEGATIVE_INFINITY,
    End: Number.POSITIVE_INFINITY,
  }
  return steps[key] ?? 0
}

/** A rotary control, with its value to read and type. */
export function Knob(props: KnobProps) {
  const { label, caption, value, min, max, step = 1, unit = '', defaultValue, color, onChange } = props
  const log = props.scale === 'log'
  const change = useFrameChange(onChange)
  const drag = useRef<Drag | null>(null)

  const position = log ? Math.log(value / min) / Math.log(max / min) : (value - min) / (max - min)
  const valueAt = (place: number) =>
    clampControl(log ? min * (max / min) ** place : min + (max - min) * place, min, max, step)

  function onPointerDown(event: PointerEvent<HTMLDivElement>): void {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    event.currentTarget.focus()
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { pointerId: event.pointerId, x: event.clientX, y: event.clientY, position }
  }

  function onPointerMove(event: PointerEvent<HTMLDivElement>): void {
    const held = drag.current
    if (held?.pointerId !== event.pointerId) return
    const { clientX, clientY } = event
    const travelled = (held.y - clientY + (clientX - held.x) * SIDEWAYS) / TRAVEL_PX
    held.x = clientX
    held.y = clientY
    held.position = Math.min(1, Math.max(0, held.position + travelled * (event.shiftKey ? FINE : 1)))
    change.push(valueAt(held.position), event.currentTarget.ownerDocument.defaultView!)
  }

  function endDrag(event: PointerEvent<HTMLDivElement>): void {
    if (drag.current?.pointerId !== event.pointerId) return
    drag.current = null
    change.flush()
  }

  function onKeyDown(event: KeyboardEvent): void {
    const steps = stepsOf(event)
    if (steps === 0) return
    event.preventDefault()
    event.stopPropagation()
    const next = Math.min(max, Math.max(min, value + steps * step))
    onChange(clampControl(next, min, max, step))
  }

  return (
    <div className="knob" style={color ? ({ '--knob': color } as CSSProperties) : undefined}>
      <span className="knob-label cut">{label}</span>
      <div
        className="dial"
        role="slider"
        tabIndex={0}
        aria-label={label}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={value}
        aria-valuetext={`${value} ${unit}`.trim()}
        title={t('上下拖动调整，Shift 精细调整，双击恢复默认')}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onPointerUp={endDrag}
        onPointerCancel={endDrag}
        onLostPointerCapture={endDrag}
        onDoubleClick={() => onChange(defaultValue)}
        onKeyDown={onKeyDown}
      >
        <svg viewBox="0 0 84 84" aria-hidden="true">
          <path className="track" d={arc(1)} />
          {position > 0 && <path className="arc" d={arc(Math.min(1, position))} />}
          <circle className="shade" cx={CENTRE} cy={CENTRE + 2} r={23} />
          <circle className="face" cx={CENTRE} cy={CENTRE} r={23} />
          <circle className="cap" cx={CENTRE} cy={CENTRE} r={19} />
          <line
            className="pointer"
            x1={CENTRE}
            y1={23}
            x2={CENTRE}
            y2={32}
            transform={`rotate(${(position - 0.5) * SWEEP} ${CENTRE} ${CENTRE})`}
          />
        </svg>
      </div>
      <NumericValue {...{ label, value, min, max, step, unit, onChange }} />
      <small className="cut">{caption}</small>
    </div>
  )
}
