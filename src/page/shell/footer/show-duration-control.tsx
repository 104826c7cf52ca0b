import { type FormEvent, memo, useId, useMemo, useRef, useState } from 'react'
import type { Project, ShowView, Track } from '#shared/show/records'
import { durationClock } from '#shared/text/time'
import { Button } from '../../controls/button'
import { NumberField, Select } from '../../controls/field'
import { Icon } from '../../controls/icon'
import { Popover } from '../../controls/surfaces/popover'
import { MARK, marked } from '../../marks'
import { setUiPreferences, useUiPreferences } from '../../preferences/store'
import { defaultName, t } from '../../text/i18n'
import { summarizeShowDuration } from './show-duration'
import './show-duration-control.css'

const SCOPES = { category: '当前分类', project: '当前演出', selection: '框选曲目' } as const
type Scope = keyof typeof SCOPES

interface ShowDurationControlProps {
  project: Project | undefined
  categoryId: ShowView
  selectedTracks: readonly Track[]
  usePlaybackRate?: boolean
}

/** How long the show takes, as far as the cards alone can tell. */
export const ShowDurationControl = memo(function ShowDurationControl(props: ShowDurationControlProps) {
  const { project, categoryId, selectedTracks, usePlaybackRate = true } = props
  const preferences = useUiPreferences()
  const { durationStatsScope: scope, durationGapSeconds, durationExtraSeconds } = preferences
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const summary = useMemo(() => {
    const inShow = project?.tracks ?? []
    const tracks = {
      selection: selectedTracks,
      project: inShow,
      category: categoryId === null ? inShow : inShow.filter((track) => track.categoryId === categoryId),
    }[scope]
    return summarizeShowDuration(tracks, durationGapSeconds, durationExtraSeconds, usePlaybackRate)
  }, [scope, project, categoryId, selectedTracks, durationGapSeconds, durationExtraSeconds, usePlaybackRate])
  const category = scope === 'category' && project?.categories.find(({ id }) => id === categoryId)
  const name = scope === 'selection' ? t('框选曲目') : defaultName((category || project)?.name || '全部音乐')

  return (
    <>
      <Button
        ref={button}
        look="quiet"
        dense
        icon="clock"
        title={t('排演总时长')}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <span className="caption">{t('排演总时长')} </span>
        <span className="figure">{durationClock(summary.totalSeconds)}</span>
      </Button>
      {open && (
        <Popover
          title={t('排演总时长')}
          place={button}
          beside={{ gap: 12, end: true }}
          className="duration-panel"
          {...marked(MARK.keyExempt)}
          onClose={() => setOpen(false)}
        >
          <DurationPanel name={name} scope={scope} summary={summary} />
        </Popover>
      )}
    </>
  )
})

/** A field without a number stands for none. */
const ifEmptied = (run: () => void) => (event: FormEvent<HTMLInputElement>) => {
  if (event.currentTarget.value === '') run()
}

interface DurationPanelProps {
  name: string
  scope: Scope
  summary: ReturnType<typeof summarizeShowDuration>
}

function DurationPanel({ name, scope, summary }: DurationPanelProps) {
  const { durationGapSeconds, durationExtraSeconds } = useUiPreferences()
  const id = useId()
  return (
    <>
      <div className="row">
        <label htmlFor={`${id}-scope`}>{t('统计范围')}</label>
        <Select
          id={`${id}-scope`}
          value={scope}
          onChange={(event) => setUiPreferences({ durationStatsScope: event.target.value as Scope })}
        >
          {Object.entries(SCOPES).map(([value, label]) => (
            <option key={value} value={value}>
              {t(label)}
            </option>
          ))}
        </Select>
      </div>
      <p className="soft">
        {name} · {t('{0} 首可播放音乐', [summary.count])}
      </p>
      <div className="row">
        <label htmlFor={`${id}-gap`}>{t('每首间隔（秒）')}</label>
        <NumberField
          id={`${id}-gap`}
          className="time"
          min={0}
          max={3600}
          step={0.5}
          value={durationGapSeconds}
          onChange={(seconds) => setUiPreferences({ durationGapSeconds: seconds })}
          onInput={ifEmptied(() => setUiPreferences({ durationGapSeconds: 0 }))}
        />
      </div>
      <div className="row">
        <label htmlFor={`${id}-extra`}>{t('额外空场（秒）')}</label>
        <NumberField
          id={`${id}-extra`}
          className="time"
          min={0}
          max={86400}
          step={1}
          value={durationExtraSeconds}
          onChange={(seconds) => setUiPreferences({ durationExtraSeconds: seconds })}
          onInput={ifEmptied(() => setUiPreferences({ durationExtraSeconds: 0 }))}
        />
      </div>
      <dl>
        <dt>{t('音乐时长')}</dt>
        <dd className="figure">{durationClock(summary.musicSeconds)}</dd>
        <dt>{t('空场时长')}</dt>
        <dd className="figure">{durationClock(summary.silenceSeconds)}</dd>
        <dt>
          <strong>{t('预计合计')}</strong>
        </dt>
        <dd className="figure">{durationClock(summary.totalSeconds)}</dd>
      </dl>
      <p className="note">{t('间隔只计算曲目之间；额外空场仅加入一次。此处仅估算，不改变播放。')}</p>
      {summary.loopCount > 0 && (
        <p className="note warn">
          <Icon name="interrupted" /> {t('含 {0} 首循环曲目，仅按播放一遍统计。', [summary.loopCount])}
        </p>
      )}
      {summary.skippedCount > 0 && (
        <p className="note">{t('已排除 {0} 首不可播放曲目。', [summary.skippedCount])}</p>
      )}
      <p className="note">
        {t('提示卡与节目单不计入音乐时长；并行播放、淡入淡出及手动操作可能影响实际演出时间。')}
      </p>
    </>
  )
}
