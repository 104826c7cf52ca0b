import './compressor-panel.css'
import { DEFAULT_OUTPUT_FX } from '#shared/audio/output-fx'
import { Knob } from '../../../controls/knob'
import { t } from '../../../text/i18n'
import { OutputMeters } from '../output-meters'
import type { PanelProps } from '../panel'
import { CompressorDisplay } from './compressor-display'

const KNOBS = [
  { field: 'threshold', label: '阈值', caption: 'THRESHOLD', min: -60, max: 0, step: 0.5, unit: 'dB' },
  { field: 'ratio', label: '压缩比', caption: 'RATIO', min: 1, max: 20, step: 0.5, unit: ': 1' },
  { field: 'knee', label: '软拐点', caption: 'KNEE', min: 0, max: 40, step: 1, unit: 'dB' },
  { field: 'attack', label: '启动', caption: 'ATTACK', min: 0, max: 1000, step: 1, unit: 'ms' },
  { field: 'release', label: '释放', caption: 'RELEASE', min: 10, max: 1000, step: 10, unit: 'ms' },
  { field: 'makeup', label: '附加增益', caption: 'MAKEUP', min: -12, max: 12, step: 0.5, unit: 'dB' },
] as const

export function CompressorPanel({ value, onChange, live }: PanelProps) {
  return (
    <>
      <div className="panel-display">
        <CompressorDisplay value={value} live={live} />
        <OutputMeters live={live} />
      </div>
      <div className="compressor-knobs">
        {KNOBS.map(({ field, label, ...knob }) => (
          <Knob
            key={field}
            {...knob}
            label={t(label)}
            value={value.compressor[field]}
            defaultValue={DEFAULT_OUTPUT_FX.compressor[field]}
            onChange={(next) =>
              onChange((present) => ({ ...present, compressor: { ...present.compressor, [field]: next } }))
            }
          />
        ))}
      </div>
    </>
  )
}
