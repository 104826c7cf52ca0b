import './effect-power.css'
import type { OutputFx } from '#shared/audio/output-fx'
import { Icon } from '../../controls/icon'
import { t } from '../../text/i18n'
import { type EffectId, effectIsActive, type FxEdit, getOutputEffect, setEffectEnabled } from './registry'

interface PowerStateProps {
  active: boolean
  /** It stands for the whole bus, not for one effect. */
  bus?: boolean
}

/** Whether something is on, in words and signs, and what a press would do. */
export function PowerState({ active, bus = false }: PowerStateProps) {
  const [on, off] = bus ? ['总线已启用', '总线已旁通'] : ['已启用', '已旁通']
  return (
    <span className="power-state">
      <Icon name={active ? 'check' : 'some'} />
      <span>
        <strong>{t(active ? on : off)}</strong>
        <small>{t(active ? '点击旁通' : '点击启用')}</small>
      </span>
    </span>
  )
}

function powerLabel(fx: OutputFx, id: EffectId, on: boolean): string {
  if (id === 'spectrum') return t(on ? '旁通频谱分析' : '启用频谱分析')
  const title = t(getOutputEffect(id).title)
  if (on) return t('旁通{0}', [title])
  return t(fx.enabled ? '启用{0}' : '启用{0}和输出 FX 总线', [title])
}

interface EffectPowerProps {
  value: OutputFx
  effectId: EffectId
  onChange: (edit: FxEdit) => void
}

/** Switches one effect, as it is heard: an effect behind a silent bus brings the bus with it. */
export function EffectPower({ value, effectId, onChange }: EffectPowerProps) {
  const on = effectId === 'spectrum' ? value.spectrum.enabled : effectIsActive(value, effectId)
  const label = powerLabel(value, effectId, on)
  return (
    <button
      type="button"
      className="effect-power"
      aria-pressed={on}
      aria-label={label}
      title={effectId === 'spectrum' ? t('所有频谱窗口同步；旁通只停止分析，不改变声音') : label}
      onClick={() => onChange((present) => setEffectEnabled(present, effectId, !on))}
    >
      <PowerState active={on} />
    </button>
  )
}
