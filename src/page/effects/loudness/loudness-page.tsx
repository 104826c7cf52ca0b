import { useMemo, useState } from 'react'
import { Badge } from '../../controls/badge'
import { Button } from '../../controls/button'
import { Select } from '../../controls/field'
import { Icon } from '../../controls/icon'
import { Switch } from '../../controls/switch'
import { MARK, marked } from '../../marks'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { LoudnessFeedback } from '../track-audio'
import { oneDecimal } from './figures'
import './loudness-page.css'
import { OperationFeedback } from './operation-feedback'
import {
  existingLoudnessTargets,
  type LibraryLoudnessPlan,
  libraryLoudnessRows,
  libraryLoudnessSummary,
  planLibraryLoudness,
  unappliedLoudnessTracks,
} from './plan'
import { ResultsTable } from './results-table'
import { SCOPES, type Scope, useScopedTracks } from './scope'

const DEFAULT_TARGET = -18
const TARGETS = [-30, -24, -23, -20, DEFAULT_TARGET, -16, -14, -12, -10]

/** Levels the library: measure, choose a loudness, apply; and whatever is added later follows. */
export function LoudnessPage() {
  const { loudnessEnabled: enabled } = useUiPreferences()
  const { trackAudio } = usePlayer()
  const { busy, progress, loudnessFeedback: latest } = useObservable(trackAudio.state)
  const blocked = usePlayerState(() => trackAudio.loudnessBlockedReason())
  const resting = useGuards((guards) => guards.sound()) || busy

  const [scope, setScope] = useState<Scope>('library')
  const [target, setTarget] = useState(DEFAULT_TARGET)
  const [chosenReference, setChosenReference] = useState<number | null>(null)
  // What an earlier visit has left is old news, unless it still runs.
  const [ignored, setIgnored] = useState(() => (latest && latest.state !== 'running' ? latest.id : 0))

  const { tracks, scoped } = useScopedTracks(scope)
  const rows = useMemo(() => libraryLoudnessRows(scoped), [scoped])
  const summary = useMemo(() => libraryLoudnessSummary(rows), [rows])
  const ids = useMemo(() => rows.map(({ id }) => id), [rows])
  const plan = useMemo(() => planOrNone(scoped, target), [scoped, target])
  const additions = useMemo(() => unappliedLoudnessTracks(scoped), [scoped]).length
  const references = useMemo(() => existingLoudnessTargets(tracks), [tracks])
  const preferred = useMemo(() => existingLoudnessTargets(scoped), [scoped])
  const reference =
    references.find(({ targetLufs }) => targetLufs === chosenReference) ?? preferred[0] ?? references[0]

  const inScope = latest !== null && isSameScope(latest, ids)
  const isShown = latest !== null && (latest.state === 'running' || (latest.id > ignored && inScope))
  const feedbackOf = (...operations: LoudnessFeedback['operation'][]) =>
    isShown &&
    operations.includes(latest.operation) && (
      <OperationFeedback
        feedback={latest}
        progress={progress}
        scopeChanged={!inScope}
        onCancel={trackAudio.cancel}
      />
    )

  return (
    <div className="loudness-page" {...marked(MARK.keyExempt)}>
      <section>
        <div>
          <h2 className="row">
            {t('统一响度')} <Badge>{t('保留动态')}</Badge>
          </h2>
          <p className="note">
            {t(
              '让不同歌曲切换时的整体响度更接近，同时保留歌曲内原有的轻重起伏。仅处理所选范围，支持已变调的音频副本。',
            )}
          </p>
        </div>
        {blocked && (
          <p className="loudness-blocked" role="status">
            <Icon name="interrupted" />
            {t(blocked)}
          </p>
        )}
        <div className="switch-row">
          <div>
            <strong>{t('应用统一响度')}</strong>
            <p>
              {t(
                enabled
                  ? '正在应用已保存的统一增益。关闭仅临时旁通，检测结果与设置始终保留。'
                  : '已临时旁通统一增益。重新开启即可恢复，无需再次检测或应用。',
              )}
            </p>
          </div>
          <span className="switch-word">{t(enabled ? '已开启' : '已旁通')}</span>
          <Switch
            label={t('启用响度统一')}
            on={enabled}
            disabled={resting}
            onChange={trackAudio.changeLoudnessEnabled}
          />
        </div>
      </section>

      <section aria-label={t('处理范围')}>
        {feedbackOf('scan')}
        <div className="loudness-choice">
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the Select */}
          <label>
            <span>{t('处理范围')}</span>
            <Select
              aria-label={t('响度处理范围')}
              value={scope}
              disabled={resting}
              onChange={(event) => {
                setScope(event.target.value as Scope)
                setIgnored(latest?.id ?? 0)
              }}
            >
              {Object.entries(SCOPES).map(([value, label]) => (
                <option key={value} value={value}>
                  {t(label)}
                </option>
              ))}
            </Select>
          </label>
          <Button
            look={summary.measured > 0 ? 'plain' : 'primary'}
            disabled={resting || summary.total === 0}
            onClick={() => trackAudio.analyzeLibrary(ids)}
          >
            {t(summary.measured > 0 ? '重新检测所选范围' : '检测所选范围')}
          </Button>
          <span className="note">{t('本次范围内 {0} 首歌曲', [summary.total])}</span>
        </div>
        <p className="note">
          {t(
            '先测量每首歌的整体响度和最高峰值。静音、过短、未就绪或检测失败的歌曲会列明原因，不会算作已经统一。',
          )}
        </p>
        <dl className="loudness-figures">
          <Figure label="范围内歌曲" value={summary.total} />
          <Figure label="检测成功" value={summary.measured} />
          <Figure label="待检测" value={summary.pending} />
          <Figure label="暂不参与" value={summary.unavailable + summary.error + summary.silent} />
        </dl>
      </section>

      {busy && latest?.state !== 'running' && (
        <section>
          <div className="loudness-feedback" role="status">
            <Icon name="waiting" />
            <p>{t(progress || '正在检测…')}</p>
            <Button dense onClick={trackAudio.cancel}>
              {t('取消')}
            </Button>
          </div>
        </section>
      )}

      <section>
        <Step number="01">选择统一后的响度</Step>
        <div className="loudness-choice">
          {/* biome-ignore lint/a11y/noLabelWithoutControl: as above */}
          <label>
            <span>{t('希望达到的响度')}</span>
            <Select
              aria-label={t('期望响度')}
              value={target}
              disabled={resting}
              onChange={(event) => setTarget(Number(event.target.value))}
            >
              {TARGETS.map((lufs) => (
                <option key={lufs} value={lufs}>
                  {`${lufs} LUFS${lufs === DEFAULT_TARGET ? ` · ${t('默认')}` : ''}`}
                </option>
              ))}
            </Select>
          </label>
        </div>
        <p className="note">
          {t('不确定选哪个？可以保留 −18 LUFS，软件会根据所选歌曲的峰值自动计算可用的统一值。')}
        </p>
        <PlanPanel plan={plan} />
        {feedbackOf('apply', 'restore')}
        <div className="row">
          <Button
            look={plan ? 'primary' : 'plain'}
            disabled={resting || !plan}
            onClick={() => trackAudio.applyLibraryLoudness(target, ids)}
          >
            {t('应用到 {0} 首', [plan?.included.length ?? 0])}
          </Button>
          <Button
            disabled={resting || summary.applied === 0}
            onClick={() => trackAudio.clearLibraryLoudness(ids)}
          >
            {t('恢复所选范围原始增益')}
          </Button>
        </div>
      </section>

      <section>
        <Step number="02">新加入的音乐，沿用已有响度</Step>
        <p className="note">
          {t(
            '只检测并处理当前范围内尚未统一的歌曲，已经统一的歌曲保持不变。峰值不足以达到目标时，采用安全增益，并在下表标明实际响度。',
          )}
        </p>
        {feedbackOf('additional')}
        {references.length > 0 ? (
          <div className="loudness-choice">
            {/* biome-ignore lint/a11y/noLabelWithoutControl: as above */}
            <label>
              <span>{t('沿用已有目标')}</span>
              <Select
                aria-label={t('新增曲目沿用目标')}
                value={reference?.targetLufs}
                disabled={resting}
                onChange={(event) => setChosenReference(Number(event.target.value))}
              >
                {references.map(({ targetLufs, count }) => (
                  <option key={targetLufs} value={targetLufs}>
                    {`${oneDecimal(targetLufs)} LUFS · ${t('{0} 首已使用', [count])}`}
                  </option>
                ))}
              </Select>
            </label>
          </div>
        ) : (
          <p>{t('先完成一次响度统一，再加入新歌时即可沿用实际目标。')}</p>
        )}
        <div className="row">
          <Button
            disabled={resting || !reference || additions === 0}
            onClick={() => reference && trackAudio.applyAdditionalLoudness(reference.targetLufs, ids)}
          >
            {t('检测并统一 {0} 首新增曲目', [additions])}
          </Button>
        </div>
      </section>

      <section>
        <div className="row">
          <h2>{t('歌曲检测明细')}</h2>
          <span className="note">{t('本次范围内 {0} 首歌曲', [summary.total])}</span>
        </div>
        <ResultsTable rows={rows} tracks={scoped} enabled={enabled} />
        {summary.total === 0 && <p className="soft">{t('这个范围没有音乐，请选择其他范围或先导入歌曲。')}</p>}
      </section>

      <section>
        <details className="note">
          <summary>{t('测量与峰值说明')}</summary>
          {EXPLANATIONS.map((text) => (
            <p key={text} className="note">
              {t(text)}
            </p>
          ))}
        </details>
        <p className="note">
          {t(
            '测量以当前素材在 100% 速度播放为基准。单曲音量、实时变速、输出 FX 与多轨叠加会影响最终电平；本功能不会消除素材原有失真，也不能保证后续处理或混音始终不削波，请观察输出表头并试听。',
          )}
        </p>
      </section>
    </div>
  )
}

const EXPLANATIONS = [
  'LUFS 是整首音乐的平均听感响度指标。数值越接近 0，通常越响：例如 −14 LUFS 通常比 −18 LUFS 更响。它不是主音量旋钮。',
  '只保存每首歌的固定播放增益，不改写音频，也不使用压缩器或限制器。可随时恢复原始增益。',
  '综合响度使用 LUFS，真峰值使用 dBTP。以 −1.5 dBTP 为峰值参考上限，并额外预留 0.1 dB 测量余量；只在本次所选范围内计算共同目标。',
]

/** Until everything is measured there is no plan; the page asks for that where the plan will stand. */
function planOrNone(...given: Parameters<typeof planLibraryLoudness>): LibraryLoudnessPlan | null {
  try {
    return planLibraryLoudness(...given)
  } catch {
    return null
  }
}

function isSameScope({ ids }: LoudnessFeedback, shown: readonly string[]): boolean {
  const here = new Set(shown)
  return ids.length === shown.length && ids.every((id) => here.has(id))
}

function Step({ number, children }: { number: string; children: string }) {
  return (
    <h2 className="row">
      <span className="soft figure">{number}</span> {t(children)}
    </h2>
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

function PlanPanel({ plan }: { plan: LibraryLoudnessPlan | null }) {
  const level = plan && oneDecimal(plan.targetLufs)
  return (
    <div className="loudness-plan">
      <span className="note">{t('本次实际统一到')}</span>
      <strong className="figure">{level ? `${level} LUFS` : t('检测后自动计算')}</strong>
      <p>
        {!plan && t('完成所选范围检测后，这里会显示根据峰值计算出的实际统一值。')}
        {plan?.lowered === false &&
          t('当前歌曲可以使用这个统一值，并保留峰值余量。每首歌只做固定幅度的音量调整。')}
        {plan?.lowered &&
          t(
            '有歌曲的瞬时峰值较高。为保留峰值余量，软件把所有参与歌曲的目标一起调低到 {0} LUFS，而不是压缩它们的轻重起伏。',
            [level],
          )}
      </p>
    </div>
  )
}
