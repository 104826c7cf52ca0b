/*
 * Draws the equaliser's response as an SVG: a grid, a line for each band, the filled total and the
 * nodes that can be dragged. The settings run through eqResponse, which gives levels per
 * frequency, and graphScale turns those into points. The same scale goes to the nodes, which use
 * it to turn movements of the hand back into hertz and dB. Edits and selection are handed up
 * through onEdit and onSelect and come back as new props; the one state kept here is the dB range
 * of the drawing.
 */
import { memo, useId, useMemo, useState } from 'react'
import './eq-graph.css'
import { type EqBandId, getEqBand, isCutFilter, type OutputFx } from '#shared/audio/output-fx'
import { Button } from '../../../controls/button'
import { useUiPreferences } from '../../../preferences/store'
import { t } from '../../../text/i18n'
import { EQ_BANDS, eqBandResponseDb, FILTER_LABELS } from '../curves'
import { effectIsActive } from '../registry'
import type { BandEdit } from './band-edit'
import { EqNode } from './eq-node'
import { eqResponse, graphScale, PLOT } from './response'

/**
 * Each is the distance in dB from the middle line to the top or bottom of the plot. The grid takes
 * its five lines from it: 24 gives -24, -12, 0, 12 and 24.
 */
const RANGES = [12, 24, 48]
const FREQUENCIES = [20, 50, 100, 200, 500, 1000, 2000, 5000, 10000, 20000]

/**
 * A minus comes from toFixed, so only the plus has to be added; zero gets no sign. With one digit
 * 0.6 becomes "+0.6".
 */
const signed = (db: number, digits = 0) => `${db > 0 ? '+' : ''}${db.toFixed(digits)}`
const nameOf = (hertz: number) => (hertz < 1000 ? hertz : `${hertz / 1000}k`)

interface EqGraphProps {
  value: OutputFx
  sampleRate: number
  selected: EqBandId
  onSelect: (id: EqBandId) => void
  onEdit: (edit: BandEdit) => void
}

/** What the equaliser does at each frequency, with a node for each band to take hold of. */
export const EqGraph = memo(function EqGraph(props: EqGraphProps) {
  const { value, sampleRate, selected, onSelect, onEdit } = props
  useUiPreferences()
  const [range, setRange] = useState(24)
  // Ids of clip paths and gradients hold for the whole document, so a fixed name would clash as
  // soon as two graphs are drawn.
  const id = useId()
  const { enabled, eq } = value
  // biome-ignore lint/correctness/useExhaustiveDependencies: other effects change nothing here
  const response = useMemo(() => eqResponse(value, sampleRate), [enabled, eq, sampleRate])
  // A change of range builds a new scale but keeps the response, since the levels in dB stay the
  // same.
  const scale = useMemo(() => graphScale(sampleRate, range), [sampleRate, range])
  const active = effectIsActive(value, 'eq')
  // Used twice: as the line itself and, closed along the 0 dB line, as the outline of the filled
  // area.
  const total = scale.line(response, response.total)
  // Only the total is tested, not the single bands. The margin of 0.1 dB keeps a curve that just
  // touches the edge from counting: at a range of 12, 12.05 passes and 12.2 brings the hint.
  const beyond = response.total.some((db) => Math.abs(db) > range + 0.1)

  return (
    <section className="scope eq-graph" data-active={active}>
      <header>
        <strong>{t('均衡曲线')}</strong>
        <span className="state" data-on={active}>
          {t(active ? '处理中' : '已旁通 · 均衡未处理')}
        </span>
        <span className="rate figure">{(sampleRate / 1000).toFixed(1)} kHz</span>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form */}
        <div className="ranges" role="group" aria-label={t('曲线显示范围')}>
          {RANGES.map((db) => (
            <Button
              key={db}
              dense
              pressed={range === db}
              title={t('只改变图形比例，不改变声音')}
              onClick={() => setRange(db)}
            >
              ±{db}
            </Button>
          ))}
        </div>
        <span>dB</span>
      </header>
      {/* biome-ignore lint/a11y/useSemanticElements: a drawing with controls in it */}
      <svg
        className="scope-drawing"
        viewBox="0 0 960 218"
        role="group"
        aria-label={t('四段均衡器频率响应曲线')}
        data-active={active}
      >
        <defs>
          <clipPath id={`${id}-plot`}>
            <rect x={PLOT.left} y={PLOT.top} width={PLOT.right - PLOT.left} height={PLOT.bottom - PLOT.top} />
          </clipPath>
          <linearGradient id={`${id}-fill`} x2="0" y2="1">
            <stop offset="0" stopColor="currentColor" stopOpacity="0.3" />
            <stop offset="1" stopColor="currentColor" stopOpacity="0.05" />
          </linearGradient>
        </defs>
        {[-range, -range / 2, 0, range / 2, range].map((db) => (
          <g key={db}>
            <path
              className={db === 0 ? 'grid zero' : 'grid'}
              d={`M${PLOT.left} ${scale.toY(db)}H${PLOT.right}`}
            />
            <text x={35} y={scale.toY(db) + 4} textAnchor="end">
              {signed(db)}
            </text>
          </g>
        ))}
        {FREQUENCIES.filter((hertz) => hertz <= scale.highest).map((hertz) => (
          <g key={hertz}>
            <path className="grid" d={`M${scale.toX(hertz)} ${PLOT.top}V${PLOT.bottom}`} />
            <text x={scale.toX(hertz)} y={206} textAnchor="middle">
              {nameOf(hertz)}
            </text>
          </g>
        ))}
        <g clipPath={`url(#${id}-plot)`}>
          {EQ_BANDS.map((band) => (
            <polyline
              key={band.id}
              className={band.id === selected ? 'band selected' : 'band'}
              style={{ color: band.color }}
              points={scale.line(response, response.bands[band.id])}
            />
          ))}
          <polygon
            fill={`url(#${id}-fill)`}
            points={`${PLOT.left},${PLOT.middle} ${total} ${PLOT.right},${PLOT.middle}`}
          />
          <polyline className="response" points={total} />
        </g>
        {EQ_BANDS.map((view, at) => {
          // The node stands at its own band's level at the band's own frequency, so it sits on the
          // coloured line and not on the total. While the equaliser is inactive it rests at 0 dB,
          // as the lines do. Nodes are drawn outside the clipped group and so stay whole at the
          // edge of the plot.
          const band = getEqBand(value, view.id, sampleRate)
          const gain = eq[view.id]
          return (
            <EqNode
              key={view.id}
              number={at + 1}
              {...{ view, band, gain, scale, onEdit }}
              db={active ? eqBandResponseDb(band, gain, band.frequency, sampleRate) : 0}
              selected={view.id === selected}
              onSelect={() => onSelect(view.id)}
            />
          )
        })}
      </svg>
      <SelectedBand {...{ value, sampleRate, selected }}>
        {t(beyond ? '部分响应超出显示范围' : '实线为总响应 · 彩线为各频段')}
      </SelectedBand>
    </section>
  )
})

interface SelectedBandProps extends Pick<EqGraphProps, 'value' | 'sampleRate' | 'selected'> {
  children: string
}

/**
 * Spells out the selected band below the graph. A cut filter shows no gain, though value.eq may
 * still hold a number for it.
 */
function SelectedBand({ value, sampleRate, selected, children }: SelectedBandProps) {
  const { label, color } = EQ_BANDS.find(({ id }) => id === selected)!
  const { type, frequency } = getEqBand(value, selected, sampleRate)
  return (
    <p className="selected-band figure" style={{ color }}>
      <strong>{t(label)}</strong>
      <span>{t(FILTER_LABELS[type])}</span>
      <span>{Math.round(frequency)} Hz</span>
      {!isCutFilter(type) && <span>{signed(value.eq[selected], 1)} dB</span>}
      <span className="hint">{children}</span>
    </p>
  )
}
