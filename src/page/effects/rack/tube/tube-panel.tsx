import './tube-panel.css'
import {
  applyTubePreset,
  DEFAULT_TUBE_FX,
  getTubePresetId,
  getTubeSettings,
  type OutputFx,
  TUBE_PRESETS,
} from '#shared/audio/output-fx'
import { Button } from '../../../controls/button'
import { Knob } from '../../../controls/knob'
import { MARK, marked } from '../../../marks'
import { t } from '../../../text/i18n'
import { OutputMeters } from '../output-meters'
import type { PanelProps } from '../panel'
import { effectIsActive } from '../registry'
import { TubeValve } from './tube-valve'

const KNOBS = [
  { field: 'drive', label: '驱动', caption: '谐波密度', min: 0, max: 18, step: 0.1 },
  { field: 'warmth', label: '温润', caption: '温暖厚度', min: 0, max: 100, step: 1, unit: '%' },
  { field: 'mix', label: '混合', caption: '干声 / 染色', min: 0, max: 100, step: 1, unit: '%' },
  { field: 'outputDb', label: '输出补偿', caption: '音量对比', min: -12, max: 6, step: 0.1, unit: 'dB' },
] as const

interface TubePanelProps extends PanelProps {
  /** Something plays. */
  analysisActive: boolean
}

export function TubePanel({ value, onChange, live, analysisActive }: TubePanelProps) {
  return (
    <>
      <TubePresets value={value} onChange={onChange} />
      <div className="panel-display">
        <TubeDisplay value={value} analysisActive={analysisActive} />
        <OutputMeters live={live} />
      </div>
      <TubeControls value={value} onChange={onChange} />
    </>
  )
}

type EditorProps = Pick<PanelProps, 'value' | 'onChange'>

function TubePresets({ value, onChange }: EditorProps) {
  const chosen = getTubePresetId(value.tube)
  const label = TUBE_PRESETS.find(({ id }) => id === chosen)?.label ?? '自定义'
  return (
    <div className="tube-presets" {...marked(MARK.fxPresetControl)}>
      <p>
        <strong>{t('染色预设')}</strong> <span role="status">{t(label)}</span>
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form */}
      <div role="group" aria-label={t('电子管染色预设')}>
        {TUBE_PRESETS.map((preset, strength) => (
          <Button
            key={preset.id}
            pressed={preset.id === chosen}
            onClick={() =>
              onChange((present) => ({ ...present, tube: applyTubePreset(present.tube, preset.id) }))
            }
          >
            <span className="strength" data-bars={strength + 1} aria-hidden="true" />
            {t(preset.label)}
          </Button>
        ))}
      </div>
      <p className="note">{t('只调整参数，保留启用状态')}</p>
    </div>
  )
}

function stateText(active: boolean, dry: boolean, playing: boolean): string {
  if (!active) return '染色已旁通'
  if (dry) return '已启用 · 原声直通'
  return playing ? '染色已启用' : '已启用 · 待播放'
}

function TubeDisplay({ value, analysisActive }: { value: OutputFx; analysisActive: boolean }) {
  const { drive, mix } = getTubeSettings(value)
  const active = effectIsActive(value, 'tube')
  const dry = drive === 0 || mix === 0
  return (
    <section className="scope tube-display" data-dry={dry}>
      <TubeValve side="L" active={active} />
      <TubeValve side="R" active={active} />
      <div>
        <p className="state" data-on={active}>
          {t(stateText(active, dry, analysisActive))}
        </p>
        <h3>{t('电子管染色')}</h3>
        <p>{t(active ? '轻柔增加中低频厚度，柔化高频。' : '点击右上方启用，点亮电子管。')}</p>
        <dl className="figure">
          <dt>{t('染色比例')}</dt>
          <dd>{mix}%</dd>
          <dt>{t('驱动')}</dt>
          <dd>{drive}</dd>
        </dl>
        <p className="foot">
          {t(active && dry ? '驱动或混合为 0 时，温润与输出补偿不参与处理。' : '数码建模 · 保留原始音频')}
        </p>
      </div>
    </section>
  )
}

function TubeControls({ value, onChange }: EditorProps) {
  const tube = getTubeSettings(value)
  return (
    <>
      <div className="tube-knobs">
        {KNOBS.map(({ field, label, caption, ...knob }) => (
          <Knob
            key={field}
            {...knob}
            label={t(label)}
            caption={t(caption)}
            value={tube[field]}
            defaultValue={DEFAULT_TUBE_FX[field]}
            onChange={(next) =>
              onChange((present) => ({ ...present, tube: { ...getTubeSettings(present), [field]: next } }))
            }
          />
        ))}
      </div>
      <p className="note">{t('从轻微染色开始，按需增加温润与混合；比较时保持相近音量。')}</p>
    </>
  )
}
