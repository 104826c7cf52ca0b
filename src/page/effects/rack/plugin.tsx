import './scope.css'
import './plugin.css'
import { ProSpectrum } from '../../audio/meters/pro-spectrum'
import { Button } from '../../controls/button'
import { CLASS, MARK, marked } from '../../marks'
import { usePlayer } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { CompressorPanel } from './compressor/compressor-panel'
import { usableRate } from './curves'
import { EffectPower } from './effect-power'
import { EqPanel } from './eq/eq-panel'
import type { PanelProps } from './panel'
import {
  type EffectId,
  effectIsActive,
  getOutputEffect,
  type ProcessorId,
  resetOutputEffect,
} from './registry'
import { TubePanel } from './tube/tube-panel'

interface PluginProps extends PanelProps {
  effectId: EffectId
  /** Of the output; without one the equaliser is drawn for the usual rate. */
  sampleRate?: number | undefined
  /** Something plays. */
  analysisActive?: boolean
}

const LINES: Readonly<Record<ProcessorId, string>> = {
  eq: '立体声 · 4 段均衡',
  tube: '立体声 · 电子管染色',
  compressor: '立体声 · 总线压缩',
}

/** The frame that all effects share: a view of the settings, which answers each control with an edit of them. */
export function ProFxPlugin({ effectId, ...rest }: PluginProps) {
  useUiPreferences()
  return effectId === 'spectrum' ? <Analyser {...rest} /> : <Processor effectId={effectId} {...rest} />
}

interface HeaderProps extends Pick<PanelProps, 'value' | 'onChange'> {
  effectId: EffectId
  /** A source text. */
  kind: string
  children: React.ReactNode
}

function Header({ effectId, kind, value, onChange, children }: HeaderProps) {
  const { model, title } = getOutputEffect(effectId)
  return (
    <header>
      <p className="maker">
        <strong>OMBRIX</strong>
        <small>{t(kind)}</small>
      </p>
      <p className="model">
        <strong>{model}</strong>
        <small>{t(title)}</small>
      </p>
      {children}
      <EffectPower {...{ value, onChange, effectId }} />
    </header>
  )
}

function Processor({
  effectId,
  value,
  onChange,
  live,
  sampleRate,
  analysisActive = true,
}: PluginProps & { effectId: ProcessorId }) {
  const { title, accent } = getOutputEffect(effectId)
  const active = effectIsActive(value, effectId)
  const panel = { value, onChange, live }
  const state = active ? '总输出 · 实时处理' : '当前效果器旁通'
  return (
    <section
      className={CLASS.effectPanel}
      data-accent={accent}
      data-active={active}
      aria-label={t('{0}效果器', [t(title)])}
      {...marked(MARK.keyExempt)}
    >
      <Header {...{ effectId, value, onChange }} kind="输出处理器">
        <Button
          title={t('仅重置当前效果器参数，保留启用状态')}
          onClick={() => onChange((present) => resetOutputEffect(present, effectId))}
        >
          {t('重置')}
        </Button>
      </Header>
      {effectId === 'eq' && <EqPanel {...panel} sampleRate={usableRate(sampleRate)} />}
      {effectId === 'tube' && <TubePanel {...panel} analysisActive={analysisActive} />}
      {effectId === 'compressor' && <CompressorPanel {...panel} />}
      <footer>
        <span className="state" data-on={active}>
          {t(value.enabled ? state : '输出 FX 总线旁通')}
        </span>
        <span>{t(LINES[effectId])}</span>
        <span>{t('拖动旋钮调整 · Shift 精调 · 双击复位')}</span>
        <span>{t('关闭面板不会旁通效果器')}</span>
      </footer>
    </section>
  )
}

function Analyser({ value, onChange, analysisActive = true }: Omit<PluginProps, 'effectId'>) {
  const { accent } = getOutputEffect('spectrum')
  const { enabled } = value.spectrum
  const { engine } = usePlayer()
  return (
    <section
      className={CLASS.effectPanel}
      data-accent={accent}
      data-active={enabled}
      aria-label={t('总输出实时频谱，只读分析')}
      {...marked(MARK.keyExempt)}
    >
      <Header {...{ value, onChange }} effectId="spectrum" kind="输出分析器">
        <span className="badge">{t('只读分析 · 不改变声音')}</span>
      </Header>
      <ProSpectrum engine={engine} enabled={enabled} active={analysisActive} />
      <footer>
        <span>{t('主音量之后的总输出')}</span>
        <span>{t('所有频谱窗口同步；旁通只停止分析，不改变声音')}</span>
      </footer>
    </section>
  )
}
