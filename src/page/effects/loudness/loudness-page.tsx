/*
 * Draws the levelling page. The chosen scope gives the cards, and from these follow the table
 * rows, then their summary and ids. The sections for scanning, levelling and additions share one
 * bundle of props, so they act on the same cards that the table lists. Operations go to
 * `trackAudio`, whose state comes back through observables and decides what rests and which
 * feedback is shown. The switch in the introduction turns the saved gains on or off as a whole and
 * is independent of the scope.
 */
import { useMemo, useState } from 'react'
import { Badge } from '../../controls/badge'
import { Button } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { Switch } from '../../controls/switch'
import { MARK, marked } from '../../marks'
import { useGuards, usePlayer, usePlayerState, useSoundRules } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { leavesOut } from '../../sync/use-sync'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { AdditionsSection } from './additions-section'
import { LevelSection } from './level-section'
import './loudness-page.css'
import { libraryLoudnessRows, libraryLoudnessSummary } from './plan'
import { ResultsTable } from './results-table'
import { ScanSection } from './scan-section'
import { type Scope, useScopedTracks } from './scope'
import { useFeedback } from './use-feedback'

/**
 * Each text also serves as its React key, so no two may be the same.
 */
const EXPLANATIONS = [
  'LUFS 是整首音乐的平均听感响度指标。数值越接近 0，通常越响：例如 −14 LUFS 通常比 −18 LUFS 更响。它不是主音量旋钮。',
  '只保存每首歌的固定播放增益，不改写音频，也不使用压缩器或限制器。可随时恢复原始增益。',
  '综合响度使用 LUFS，真峰值使用 dBTP。以 −1.5 dBTP 为峰值参考上限，并额外预留 0.1 dB 测量余量；只在本次所选范围内计算共同目标。',
]

/** Levels the library: measure, choose a loudness, apply; and whatever is added later follows. */
export function LoudnessPage() {
  useUiPreferences()
  const { loudnessEnabled } = useSoundRules()
  // Only `busy` is picked from the state; the progress text, which changes with each scanned card,
  // is read by the parts that show it.
  const busy = useObservable(usePlayer().trackAudio.state, (state) => state.busy)
  // Controls rest while the guards hold back changes to the sound, and also during any audio job,
  // whether or not it was started on this page.
  const resting = useGuards((guards) => guards.sound()) || busy
  const [scope, setScope] = useState<Scope>('library')
  const { tracks, scoped } = useScopedTracks(scope)
  // The rows, the summary and the ids form a chain of memos: as long as `scoped` is the same
  // array, the sections get the same ids.
  const rows = useMemo(() => libraryLoudnessRows(scoped), [scoped])
  const summary = useMemo(() => libraryLoudnessSummary(rows), [rows])
  const ids = useMemo(() => rows.map(({ id }) => id), [rows])
  // `show` is called by each section with the kinds of operation it stands for, so that a result
  // appears beside the buttons that caused it.
  const { show, ignorePresent } = useFeedback(ids)
  const section = { scoped, ids, resting, feedback: show }

  return (
    // It takes the focus where it is clicked: arrows then scroll it, and choose no card behind it.
    <div className="loudness-page" tabIndex={-1} {...marked(MARK.keyExempt)}>
      <Introduction enabled={loudnessEnabled} resting={resting} />
      <ScanSection
        {...section}
        scope={scope}
        summary={summary}
        onScope={(next) => {
          // The result on show is about the scope that is left. It is dismissed along with the
          // change, so that coming back to this scope doesn't bring it up again.
          setScope(next)
          ignorePresent()
        }}
      />
      <OtherWork />
      <LevelSection {...section} applied={summary.applied} />
      <AdditionsSection {...section} tracks={tracks} />
      <section>
        <div className="row">
          <h2>{t('歌曲检测明细')}</h2>
          <span className="note">{t('本次范围内 {0} 首歌曲', [summary.total])}</span>
        </div>
        <ResultsTable rows={rows} tracks={scoped} enabled={loudnessEnabled} />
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

/** What the page is for, what stands in its way now, and the switch of all levels. */
function Introduction({ enabled, resting }: { enabled: boolean; resting: boolean }) {
  const { trackAudio, sync } = usePlayer()
  // This only adds a note about computers that can't follow the switch; the switch itself stays
  // usable.
  const limited = useObservable(sync.state, leavesOut('loudness-switch-v1'))
  // When present, this is the reason as a source text, which is translated where it is drawn. The
  // line disappears once nothing blocks.
  const blocked = usePlayerState(() => trackAudio.loudnessBlockedReason())
  return (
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
        <p className="status-line" data-state="warning" role="status">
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
      {limited && <p className="note">{t('旧版跟随机无法同步此开关，请将多台电脑更新到相同版本。')}</p>}
    </section>
  )
}

/** A pitch copy is being made: the page waits for it too, and can cancel it. */
function OtherWork() {
  // The state is shared by all audio jobs, so this part has to tell a loudness operation from
  // other work.
  const { trackAudio } = usePlayer()
  const { busy, progress, loudnessFeedback } = useObservable(trackAudio.state)
  // A running loudness operation has its own line with a cancel button in its section, and a
  // second one here would repeat it. Feedback of a finished operation may still be present, so its
  // state is tested, not its existence.
  if (!busy || loudnessFeedback?.state === 'running') return null
  return (
    <section>
      <div className="status-line loudness-feedback" role="status">
        <Icon name="waiting" />
        <p>{t(progress || '正在检测…')}</p>
        <Button dense onClick={trackAudio.cancel}>
          {t('取消')}
        </Button>
      </div>
    </section>
  )
}
