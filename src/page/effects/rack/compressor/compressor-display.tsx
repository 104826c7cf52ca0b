import './compressor-display.css'
import type { OutputFx } from '#shared/audio/output-fx'
import type { Observable } from '#shared/observable'
import { t } from '../../../text/i18n'
import { useObservable } from '../../../use-observable'
import type { LiveLevels } from '../live-levels'
import { effectIsActive } from '../registry'
import { TransferCurve } from './transfer-curve'

const MARKS = [0, 6, 12, 18, 24]
const FULL_DB = 24

interface DisplayProps {
  value: OutputFx
  live: Observable<LiveLevels>
}

/** How the compressor answers, and what it takes away now. */
export function CompressorDisplay({ value, live }: DisplayProps) {
  const { threshold, ratio } = value.compressor
  const active = effectIsActive(value, 'compressor')
  return (
    <div className="compressor-display">
      <section className="scope">
        <header>
          <strong>{t('输入 / 输出响应')}</strong>
          <span>{t('参考曲线')}</span>
        </header>
        <TransferCurve value={value} />
      </section>
      <section className="scope figure">
        <header>
          <strong>{t('增益衰减')}</strong>
          <span>{t('实时')}</span>
        </header>
        <Reduction live={live} active={active} />
        <dl>
          <dt>{t('阈值')}</dt>
          <dd>{threshold.toFixed(1)} dB</dd>
          <dt>{t('压缩比')}</dt>
          <dd>{ratio.toFixed(1)} : 1</dd>
        </dl>
        <p>{t(active ? '附加增益独立可调' : '处理器已旁通')}</p>
      </section>
    </div>
  )
}

function Reduction({ live, active }: { live: Observable<LiveLevels>; active: boolean }) {
  const { reduction } = useObservable(live)
  const taken = active ? Math.min(60, Math.abs(reduction)) : 0
  const text = taken.toFixed(1)
  return (
    <div className="reduction">
      <p>
        <strong>{text}</strong> dB
      </p>
      {/* biome-ignore lint/a11y/useSemanticElements: the browser draws its own meter element */}
      <div
        className="bar"
        role="meter"
        aria-label={t('压缩增益衰减')}
        aria-valuemin={0}
        aria-valuemax={FULL_DB}
        aria-valuenow={Math.min(FULL_DB, taken)}
        aria-valuetext={`${text} dB`}
      >
        <i style={{ width: `${Math.min(100, (taken / FULL_DB) * 100)}%` }} />
      </div>
      <div className="marks" aria-hidden="true">
        {MARKS.map((db) => (
          <span key={db}>{db}</span>
        ))}
      </div>
    </div>
  )
}
