import { type CSSProperties, memo, type ReactNode } from 'react'
import './eq-band-controls.css'
import { DEFAULT_EQ_BANDS, type EqBand, type EqBandId, isCutFilter } from '#shared/audio/output-fx'
import { Button } from '../../../controls/button'
import { Select } from '../../../controls/field'
import { Knob } from '../../../controls/knob'
import { NumericValue } from '../../../controls/numeric-value'
import { Slider } from '../../../controls/slider'
import { useUiPreferences } from '../../../preferences/store'
import { t } from '../../../text/i18n'
import { EQ_BANDS, FILTER_LABELS } from '../curves'
import type { BandEdit } from './band-edit'
import { FilterShape } from './filter-shape'

const OUTER_TYPES = ['lowshelf', 'highshelf', 'highpass', 'lowpass'] as const
const LOWEST_HZ = 20
const LOWEST_Q = 0.1
const HIGHEST_Q = 12
const SLIDER_END = 1000

interface BandControlsProps extends EqBand {
  id: EqBandId
  gain: number
  /** The highest frequency at the output's sample rate. */
  highest: number
  selected: boolean
  onSelect: (id: EqBandId) => void
  onEdit: (edit: BandEdit) => void
}

interface Words {
  shape: string
  foot: string
}
const WORDS: Readonly<Record<'bell' | 'shelf' | 'cut', Words>> = {
  bell: { shape: '参数均衡', foot: '参数均衡' },
  shelf: { shape: '固定斜率', foot: '宽幅音色调整' },
  cut: { shape: '12 dB/oct', foot: '截止点 −3 dB' },
}

function modeOf(type: EqBand['type']): keyof typeof WORDS {
  if (type === 'peaking') return 'bell'
  return isCutFilter(type) ? 'cut' : 'shelf'
}

/** Everything about one band, in a column. Drawn again only when this band is another one. */
export const EqBandControls = memo(function EqBandControls(props: BandControlsProps) {
  const { id, type, frequency, q, gain, highest, selected, onSelect, onEdit } = props
  useUiPreferences()
  const at = EQ_BANDS.findIndex((band) => band.id === id)
  const { color, label: source } = EQ_BANDS[at]!
  const label = t(source)
  const mode = modeOf(type)
  const cut = mode === 'cut'
  const words = WORDS[mode]
  const fallback = DEFAULT_EQ_BANDS[id]
  const setFrequency = (hertz: number) => onEdit({ id, patch: { frequency: hertz } })
  const setQ = (next: number) => onEdit({ id, patch: { q: next } })
  const select = () => onSelect(id)

  return (
    <div
      className="eq-band"
      data-selected={selected}
      style={{ '--band': color } as CSSProperties}
      onFocusCapture={select}
      onPointerDownCapture={select}
    >
      <h3>
        <span className="figure">{`0${at + 1}`}</span> {label}
      </h3>
      <div className="shape">
        <FilterShape type={type} />
        {mode === 'bell' ? (
          <strong>{t(FILTER_LABELS.peaking)}</strong>
        ) : (
          <Select
            aria-label={t('{0}滤波形状', [label])}
            value={type}
            onChange={(event) => onEdit({ id, patch: { type: event.target.value as EqBand['type'] } })}
          >
            {OUTER_TYPES.map((one) => (
              <option key={one} value={one}>
                {t(FILTER_LABELS[one])}
              </option>
            ))}
          </Select>
        )}
        <small className="cut">{t(words.shape)}</small>
      </div>
      {cut ? (
        <Knob
          label={t('{0}截止频率', [label])}
          caption={t('截止频率 · 12 dB/oct')}
          {...{ value: frequency, min: LOWEST_HZ, max: highest, unit: 'Hz', scale: 'log' }}
          defaultValue={Math.min(fallback.frequency, highest)}
          onChange={setFrequency}
        />
      ) : (
        <Knob
          label={label}
          caption={t('增益')}
          {...{ value: gain, min: -12, max: 12, step: 0.1, unit: 'dB', defaultValue: 0 }}
          onChange={(next) => onEdit({ id, gain: next })}
        />
      )}

      <Row name={cut ? undefined : t('频率')}>
        {cut ? (
          t(type === 'highpass' ? '低于截止点逐渐衰减' : '高于截止点逐渐衰减')
        ) : (
          <NumericValue
            label={t('{0}频率', [label])}
            {...{ value: frequency, min: LOWEST_HZ, max: highest, unit: 'Hz', onChange: setFrequency }}
          />
        )}
      </Row>
      <LogSlider
        label={t('{0}频率滑块', [label])}
        {...{ value: frequency, min: LOWEST_HZ, max: highest }}
        onChange={(hertz) => setFrequency(Math.round(hertz))}
      />

      <Row name={t(cut ? '响应' : '带宽 Q')}>
        {mode === 'bell' && (
          <NumericValue
            label={t('{0}Q 值', [label])}
            {...{ value: q, min: LOWEST_Q, max: HIGHEST_Q, step: 0.01, unit: 'Q', onChange: setQ }}
          />
        )}
        {cut && <span title={t('平顺切除，不产生共振隆起')}>{t('平顺 · 无共振')}</span>}
        {mode === 'shelf' && <span title={t('搁架滤波使用固定斜率，Q 不参与处理')}>{t('固定斜率')}</span>}
      </Row>
      {mode === 'bell' ? (
        <LogSlider
          label={t('{0}Q 值滑块', [label])}
          title={`${t('更宽')} ↔ ${t('更窄')}`}
          {...{ value: q, min: LOWEST_Q, max: HIGHEST_Q }}
          onChange={(next) => setQ(Math.round(next * 100) / 100)}
        />
      ) : (
        <div className="no-slider" />
      )}

      <footer>
        <span className="cut">{t(words.foot)}</span>
        <Button
          dense
          look="quiet"
          icon="reset"
          label={t('重置{0}频段', [label])}
          title={t('仅重置此频段')}
          onClick={() => onEdit({ id, gain: 0, patch: fallback })}
        />
      </footer>
    </div>
  )
})

function Row({ name, children }: { name: string | undefined; children: ReactNode }) {
  return (
    <div className="band-row">
      {name && <span>{name}</span>}
      {children}
    </div>
  )
}

interface LogSliderProps {
  label: string
  title?: string
  value: number
  min: number
  max: number
  onChange: (value: number) => void
}

/** A slider on which equal ways are equal intervals. */
function LogSlider({ label, title, value, min, max, onChange }: LogSliderProps) {
  const span = max / min
  return (
    <Slider
      aria-label={label}
      title={title}
      max={SLIDER_END}
      value={(SLIDER_END * Math.log(value / min)) / Math.log(span)}
      onChange={(position) => onChange(min * span ** (position / SLIDER_END))}
    />
  )
}
