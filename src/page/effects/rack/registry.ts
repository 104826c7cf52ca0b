import { DEFAULT_OUTPUT_FX, getTubeSettings, normalizeOutputFx, type OutputFx } from '#shared/audio/output-fx'

export type ProcessorId = 'eq' | 'tube' | 'compressor'
export type EffectId = ProcessorId | 'spectrum'

/** What an operator does to the settings: applied to the record of that moment, so that no edit undoes another. */
export type FxEdit = (present: OutputFx) => OutputFx

export interface OutputEffect {
  readonly id: EffectId
  /** A source text, as the description. */
  readonly title: string
  readonly model: string
  readonly category: string
  readonly description: string
  /** Of its window, at an interface scale of 100 %. */
  readonly width: number
  readonly height: number
  readonly accent: 'teal' | 'amber'
  /** It only looks at the sound. */
  readonly readOnly?: true
}

const EQUALISER: OutputEffect = {
  id: 'eq',
  title: '均衡器',
  model: 'OEQ–4',
  category: 'EQUALIZER',
  description: '四段参数均衡 · 频率 / Q / 滤波形状',
  width: 1040,
  height: 760,
  accent: 'teal',
}

/** In the order in which the sound passes them. */
export const OUTPUT_EFFECTS: readonly OutputEffect[] = [
  EQUALISER,
  {
    id: 'tube',
    title: '电子管染色',
    model: 'OTUBE',
    category: 'COLORATION',
    description: '电子管风格染色 · 驱动 / 暖度 / 混合',
    width: 920,
    height: 710,
    accent: 'amber',
  },
  {
    id: 'compressor',
    title: '压缩器',
    model: 'OCOMP',
    category: 'DYNAMICS',
    description: '总线压缩 · 软拐点 / 增益补偿',
    width: 820,
    height: 620,
    accent: 'amber',
  },
  {
    id: 'spectrum',
    title: '频谱',
    model: 'OSPEC',
    category: 'ANALYSER',
    description: '总输出实时频谱 · 只读分析',
    width: 820,
    height: 500,
    accent: 'teal',
    readOnly: true,
  },
]

export const getOutputEffect = (id: string): OutputEffect =>
  OUTPUT_EFFECTS.find((effect) => effect.id === id) ?? EQUALISER

/** Whether the effect changes the sound now; the spectrum never does. */
export function effectIsActive(fx: OutputFx, id: EffectId): boolean {
  if (id === 'spectrum') return false
  return fx.enabled && (id === 'tube' ? getTubeSettings(fx) : fx[id]).enabled
}

/** Switching an effect on switches the bus on too; switching it off leaves everything else as it is. */
export function setEffectEnabled(given: OutputFx, id: EffectId, enabled: boolean): OutputFx {
  const fx = normalizeOutputFx(given)
  if (id === 'spectrum') return { ...fx, spectrum: { enabled } }
  return { ...fx, enabled: fx.enabled || enabled, [id]: { ...fx[id], enabled } }
}

/** Its parameters as they were in the beginning; what is on stays on. */
export function resetOutputEffect(given: OutputFx, id: EffectId): OutputFx {
  const fx = normalizeOutputFx(given)
  if (id === 'spectrum') return fx
  return { ...fx, [id]: { ...DEFAULT_OUTPUT_FX[id], enabled: fx[id].enabled } }
}
