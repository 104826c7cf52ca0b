import { memo, useLayoutEffect, useRef } from 'react'
import './pro-spectrum.css'
import { Button } from '../../controls/button'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { AudioEngine } from '../engine'
import { attachSpectrum } from './spectrum-drawing'

interface ProSpectrumProps {
  engine: Pick<AudioEngine, 'analysis'>
  compact?: boolean
  className?: string
  /** The output is expected to carry sound. */
  active?: boolean
  /** The analysis isn't bypassed, for any view of it. */
  enabled?: boolean
  /** Gives the view a switch of its own. */
  onEnabledChange?: ((enabled: boolean) => void) | undefined
}

/** The live spectrum of the programme output, in whichever window it is drawn. */
export const ProSpectrum = memo(function ProSpectrum(props: ProSpectrumProps) {
  const { engine, compact = false, className = '', active = true, enabled = true, onEnabledChange } = props
  const { theme, locale } = useUiPreferences()
  const { analysis } = engine
  const drawing = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: colours and words are painted
  useLayoutEffect(
    () => attachSpectrum(drawing.current!, { analysis, compact, active, enabled }),
    [analysis, compact, active, enabled, className, theme, locale],
  )

  return (
    <figure
      className={['pro-spectrum', compact && 'compact', className].filter(Boolean).join(' ')}
      data-spectrum-view="true"
      data-spectrum-enabled={enabled}
    >
      <figcaption>
        <strong>{t('总输出频谱')}</strong>
        <small className="cut">{`${t('左右声道最大值')} · dBFS / Hz`}</small>
        {onEnabledChange && (
          <Button
            dense
            pressed={enabled}
            title={t('所有频谱窗口同步；旁通只停止分析，不改变声音')}
            onClick={() => onEnabledChange(!enabled)}
          >
            {t(enabled ? '旁通频谱分析' : '启用频谱分析')}
          </Button>
        )}
      </figcaption>
      <div ref={drawing} className="drawing" role="img" aria-label={t('总输出实时频谱，只读分析')} />
    </figure>
  )
})
