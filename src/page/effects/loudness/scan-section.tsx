import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import type { LibraryLoudnessSummary } from './plan'
import { SCOPES, type Scope } from './scope'
import type { ShowFeedback } from './use-feedback'

interface ScanSectionProps {
  scope: Scope
  onScope: (scope: Scope) => void
  ids: readonly string[]
  summary: LibraryLoudnessSummary
  resting: boolean
  feedback: ShowFeedback
}

/** Chooses the cards, and measures them. */
export function ScanSection({ scope, onScope, ids, summary, resting, feedback }: ScanSectionProps) {
  const { trackAudio } = usePlayer()
  const { total, measured, pending, unavailable, error, silent } = summary
  const known = measured > 0
  return (
    <section aria-label={t('处理范围')}>
      {feedback('scan')}
      <div className="loudness-scope">
        <ListChoice
          title="处理范围"
          name="响度处理范围"
          value={scope}
          options={Object.entries(SCOPES).map(([value, label]) => ({
            value: value as Scope,
            label: t(label),
          }))}
          disabled={resting}
          onChoose={onScope}
        />
        <Button
          look={known ? 'plain' : 'primary'}
          disabled={resting || total === 0}
          onClick={() => trackAudio.analyzeLibrary(ids)}
        >
          {t(known ? '重新检测所选范围' : '检测所选范围')}
        </Button>
        <span className="note">{t('本次范围内 {0} 首歌曲', [total])}</span>
      </div>
      <p className="note">
        {t(
          '先测量每首歌的整体响度和最高峰值。静音、过短、未就绪或检测失败的歌曲会列明原因，不会算作已经统一。',
        )}
      </p>
      <dl className="loudness-figures">
        <Figure label="范围内歌曲" value={total} />
        <Figure label="检测成功" value={measured} />
        <Figure label="待检测" value={pending} />
        <Figure label="暂不参与" value={unavailable + error + silent} />
      </dl>
    </section>
  )
}

function Figure({ label, value }: { label: string; value: number }) {
  return (
    <div>
      <dt>{t(label)}</dt>
      <dd className="figure">{value}</dd>
    </div>
  )
}
