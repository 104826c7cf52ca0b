import { Fragment } from 'react'
import './picker.css'
import type { OutputFx } from '#shared/audio/output-fx'
import { twoDigits } from '#shared/text/time'
import { MARK, marked } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useOpenEffects, useOutputFx } from '../use-output-fx'
import { EffectIcon } from './effect-icon'
import { EffectPower, PowerState } from './effect-power'
import { type EffectId, effectIsActive, type FxEdit, OUTPUT_EFFECTS, type OutputEffect } from './registry'

const PROCESSORS = OUTPUT_EFFECTS.filter((effect) => !effect.readOnly)
const ANALYSERS = OUTPUT_EFFECTS.filter((effect) => effect.readOnly)

/** The chain of the programme output: what it passes, what of it is on, and the way to each panel. */
export function ProFxPicker() {
  useUiPreferences()
  const { changeOutputFx: onChange, openEffect: onOpen } = usePlayer().effects
  const value = useOutputFx()
  const openEffects = useOpenEffects()
  const busLabel = t(value.enabled ? '旁通全部输出效果器' : '启用输出效果器总线')
  const card = (effect: OutputEffect, number?: string) => (
    <EffectCard
      key={effect.id}
      {...{ effect, number, value, onChange, onOpen }}
      open={openEffects.includes(effect.id)}
    />
  )
  return (
    <div className="fx-picker" {...marked(MARK.keyExempt)}>
      <section>
        <header className="row">
          <div>
            <p className="eyebrow">{t('输出处理链')}</p>
            <h2>{t('输出效果器')}</h2>
          </div>
          <button
            type="button"
            className="effect-power"
            aria-pressed={value.enabled}
            aria-label={busLabel}
            title={busLabel}
            onClick={() => onChange((present) => ({ ...present, enabled: !value.enabled }))}
          >
            <PowerState bus active={value.enabled} />
          </button>
        </header>
        <p className="insert-path">
          <span>{t('总混音')}</span>
          {PROCESSORS.map(({ id, title }, at) => (
            <Fragment key={id}>
              →
              <span className={effectIsActive(value, id) ? 'active' : undefined}>
                {twoDigits(at + 1)} {t(title)}
              </span>
            </Fragment>
          ))}
          →<span>{t('主输出')}</span>
        </p>
        {PROCESSORS.map((effect, at) => card(effect, twoDigits(at + 1)))}
      </section>
      <section aria-label={t('独立分析工具')}>
        <h2>{t('独立分析工具')}</h2>
        <p className="note">
          {t('频谱只用于观察输出，不改变声音，也不受 FX 总开关影响；旁通频谱可停止分析，减少资源占用。')}
        </p>
        {ANALYSERS.map((effect) => card(effect))}
      </section>
      <footer className="note">
        <p>{t('已启用：处理音频。已旁通：保留参数但不处理音频。关闭面板不会关闭或旁通效果器。')}</p>
        <p>{t('点击打开独立面板。效果器只处理总输出，原始音频保持不变。')}</p>
      </footer>
    </div>
  )
}

interface EffectCardProps {
  effect: OutputEffect
  /** Its place in the chain; an analyser has none. */
  number: string | undefined
  open: boolean
  value: OutputFx
  onChange: (edit: FxEdit) => void
  onOpen: (id: EffectId) => void
}

function EffectCard({ effect, number, open, value, onChange, onOpen }: EffectCardProps) {
  const { id, title, model, description, accent, readOnly } = effect
  return (
    <div className="effect-card" data-accent={accent}>
      <button type="button" aria-label={t('打开{0}', [t(title)])} onClick={() => onOpen(id)}>
        <span className="slot figure">{number}</span>
        <EffectIcon effect={id} />
        <span className="words">
          <strong>
            {model} {t(title)}
          </strong>
          <small>{t(readOnly ? '只读分析 · 独立开关' : description)}</small>
        </span>
        <span className="hint">{t(open ? '显示面板' : '打开面板')} ↗</span>
      </button>
      <EffectPower {...{ value, onChange }} effectId={id} />
    </div>
  )
}
