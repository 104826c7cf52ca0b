/*
 * Draws one band's node and turns pointer and keyboard input into edits of that band. A drag
 * starts in onPointerDown, which records pointer and settings in a ref; each onPointerMove adds
 * its step to that record and pushes a rounded edit through useFrameChange, and endDrag clears the
 * record and flushes. Arrow keys skip the record and edit the current props directly.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { type EqBand, isCutFilter } from '#shared/audio/output-fx'
import { clampControl } from '../../../controls/control-value'
import { useFrameChange } from '../../../controls/use-frame-change'
import { t } from '../../../text/i18n'
import type { EqBandView } from '../curves'
import type { BandEdit } from './band-edit'
import type { GraphScale } from './response'

interface EqNodeProps {
  view: EqBandView
  /** 1 to 4. */
  number: number
  band: EqBand
  gain: number
  scale: GraphScale
  /** The level at which the node stands. */
  db: number
  selected: boolean
  onSelect: () => void
  onEdit: (edit: BandEdit) => void
}

interface Drag {
  readonly pointerId: number
  /**
   * Client coordinates of the last move that was handled, not of the start of the drag.
   */
  x: number
  y: number
  /** Where the band would be without steps. */
  frequency: number
  gain: number
}

const GAIN_DB = 12
/**
 * With Shift held, 100 units of movement count as 15.
 */
const FINE = 0.15
const SEMITONE = 1 / 12

const snapGain = (db: number) => clampControl(db, -GAIN_DB, GAIN_DB, 0.1)

/** From a place on the screen to one on the drawing, whatever scales and zooms lie between. */
function onDrawing(drawing: SVGSVGElement, x: number, y: number): DOMPoint | null {
  // There is no matrix while the drawing is not rendered; the null reaches onPointerMove, which
  // then drops the move.
  const screen = drawing.getScreenCTM()
  return screen && new DOMPoint(x, y).matrixTransform(screen.inverse())
}

/** One band on the graph: dragged along both axes, or moved by the arrow keys. */
export function EqNode(props: EqNodeProps) {
  const { view, number, band, gain, scale, db, selected, onSelect, onEdit } = props
  const { id } = view
  const cut = isCutFilter(band.type)
  // What is neither a cut nor a peak is a shelf, which reaches only half its gain at its own
  // frequency.
  const shelf = !cut && band.type !== 'peaking'
  const change = useFrameChange(onEdit)
  const drag = useRef<Drag | null>(null)

  function onPointerDown(event: PointerEvent<SVGGElement>): void {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    change.flush()
    onSelect()
    event.currentTarget.focus()
    // Moves keep coming to this node even when the pointer runs ahead of its circle.
    event.currentTarget.setPointerCapture(event.pointerId)
    const { pointerId, clientX: x, clientY: y } = event
    // Starts from the band's settings, not from the place of the pointer, so taking the node off
    // centre doesn't make it jump.
    drag.current = { pointerId, x, y, frequency: band.frequency, gain }
  }

  function onPointerMove(event: PointerEvent<SVGGElement>): void {
    const held = drag.current
    // Also true with no drag under way, because undefined never equals a pointer id.
    if (held?.pointerId !== event.pointerId) return
    event.preventDefault()
    event.stopPropagation()
    const drawing = event.currentTarget.ownerSVGElement!
    const from = onDrawing(drawing, held.x, held.y)
    const to = onDrawing(drawing, event.clientX, event.clientY)
    if (!from || !to) return
    // Each move is measured from the one before, so pressing Shift halfway slows only what follows
    // and doesn't shift what was already covered.
    held.x = event.clientX
    held.y = event.clientY
    const fine = event.shiftKey ? FINE : 1
    // A shelf's node stands at half its gain.
    const gainOf = scale.decibels((to.y - from.y) * fine) * (shelf ? 2 : 1)
    held.frequency = scale.limit(held.frequency * scale.frequencyFactor((to.x - from.x) * fine))
    // Holding the running value at the limit makes the band respond at once when the hand turns
    // back, however far it went past.
    held.gain = Math.min(GAIN_DB, Math.max(-GAIN_DB, held.gain + gainOf))
    // Only the edit is rounded. Near 20 Hz one unit adds about 0.16 Hz, so a rounded running value
    // would never leave 20 on slow moves.
    const patch = { frequency: Math.round(held.frequency) }
    change.push(
      cut ? { id, patch } : { id, patch, gain: snapGain(held.gain) },
      drawing.ownerDocument.defaultView!,
    )
  }

  // Serves pointer up, cancel and lost capture. Whichever comes first clears the record, and those
  // after it return here.
  function endDrag(event: PointerEvent): void {
    if (drag.current?.pointerId !== event.pointerId) return
    drag.current = null
    change.flush()
  }

  function onKeyDown(event: KeyboardEvent): void {
    const { key, shiftKey } = event
    const across = Number(key === 'ArrowRight') - Number(key === 'ArrowLeft')
    const up = Number(key === 'ArrowUp') - Number(key === 'ArrowDown')
    // Other keys, Tab among them, pass through untouched.
    if (!across && !up && key !== 'Enter' && key !== ' ') return
    event.preventDefault()
    event.stopPropagation()
    onSelect()
    if (across) {
      // A twelfth of an octave per press, a fifth of that with Shift: 500 Hz times 1.0595 rounds
      // to 530.
      const factor = 2 ** (across * SEMITONE * (shiftKey ? 0.2 : 1))
      onEdit({ id, patch: { frequency: Math.round(scale.limit(band.frequency * factor)) } })
    } else if (up && !cut) {
      onEdit({ id, gain: snapGain(gain + up * (shiftKey ? 0.1 : 0.5)) })
    }
  }

  const [x, y] = [scale.toX(band.frequency), scale.toY(db)]
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing holds no button of the page
    <g
      className="node"
      role="button"
      tabIndex={0}
      aria-label={t('{0}图形控制', [t(view.label)])}
      aria-pressed={selected}
      style={{ color: view.color }}
      onFocus={onSelect}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
      onLostPointerCapture={endDrag}
      onKeyDown={onKeyDown}
    >
      <title>
        {t(cut ? '左右拖动调整截止频率；方向键左右微调' : '左右调整频率，上下调整增益；Shift 精调')}
      </title>
      <circle className="reach" cx={x} cy={y} r={19} />
      <circle className="ring" cx={x} cy={y} r={12} />
      <circle className="dot" cx={x} cy={y} r={8} />
      <text x={x} y={y + 3.5} textAnchor="middle">
        {number}
      </text>
    </g>
  )
}
