import type { OutputFx } from '#shared/audio/output-fx'
import { t } from '../../../text/i18n'
import { compressionCurveDb } from '../curves'
import { effectIsActive } from '../registry'

const LOWEST_DB = -60
const GRID = [-60, -48, -36, -24, -12, 0]
const INPUTS = Array.from({ length: 121 }, (_, at) => LOWEST_DB + at / 2)

/** In units of the drawing, which is 310 wide and 220 high. */
const toX = (db: number) => 34 + ((db - LOWEST_DB) / -LOWEST_DB) * 240
const toY = (db: number) => 188 - ((Math.min(0, Math.max(LOWEST_DB, db)) - LOWEST_DB) / -LOWEST_DB) * 158

/** What level leaves the compressor for each that comes in, once it has settled. */
export function TransferCurve({ value }: { value: OutputFx }) {
  const { compressor } = value
  const active = effectIsActive(value, 'compressor')
  const output = (db: number) => (active ? compressionCurveDb(db, compressor) : db)
  const points = INPUTS.map((db) => `${toX(db).toFixed(2)},${toY(output(db)).toFixed(2)}`).join(' ')
  const threshold = toX(compressor.threshold)
  return (
    <svg
      className="scope-drawing transfer-curve"
      viewBox="0 0 310 220"
      role="img"
      aria-label={t('压缩器静态响应参考曲线')}
      data-active={active}
    >
      {GRID.map((db) => (
        <g key={db}>
          <path className="grid" d={`M${toX(db)} 30V188M34 ${toY(db)}H274`} />
          <text x={toX(db)} y={207} textAnchor="middle">
            {db}
          </text>
          <text x={24} y={toY(db) + 3} textAnchor="end">
            {db}
          </text>
        </g>
      ))}
      <path className="unity" d="M34 188L274 30" />
      <path className="threshold" d={`M${threshold} 30V188`} />
      <polyline className="response" points={points} />
      <circle className="response-dot" cx={threshold} cy={toY(output(compressor.threshold))} r={4} />
    </svg>
  )
}
