import { useMemo, useState } from 'react'
import { previewScheduleConflicts } from '#shared/schedule/conflicts'
import { MAX_SCHEDULE_RULES } from '#shared/schedule/records'
import { estimateSchedule } from '#shared/schedule/targets'
import { Button } from '../../controls/button'
import { CheckBox } from '../../controls/choice'
import { useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { newRule } from '../edits'
import { ClockTrouble } from './clock-trouble'
import { ConflictPreview } from './conflict-preview'
import { History } from './history'
import { PlanCard } from './plan-card'
import './schedule-settings.css'
import { ServiceLine } from './service-line'
import { useMeetings } from './use-meetings'

/** Where the operator plans what plays by itself. */
export function ProScheduleSettings() {
  useUiPreferences()
  const { schedule, env } = usePlayer()
  const plans = useObservable(schedule.plans, ({ value }) => value)
  const loaded = useObservable(schedule.plans, (state) => state.loaded)
  const error = useObservable(schedule.error)
  const projects = usePlayerState((state) => state.projects)
  const locked = useGuards((guards) => guards.edits()) || !loaded
  /** All times are reckoned from here, so that nothing in the list moves by itself. */
  const [checkedAt, setCheckedAt] = useState(() => env.wallClock())
  const preview = useMemo(() => {
    const estimates = new Map(plans.rules.map((rule) => [rule.id, estimateSchedule(rule, projects)]))
    return previewScheduleConflicts(plans, estimates, checkedAt)
  }, [plans, projects, checkedAt])
  const meetings = useMeetings(plans.rules, preview.conflicts)

  function add(): void {
    const title = t('播放计划 {0}', [plans.rules.length + 1])
    schedule.change({ ...plans, rules: [...plans.rules, newRule(title, projects[0], env.wallClock())] })
  }

  return (
    <div className="schedule-settings">
      <section>
        <header className="switch-row">
          <div>
            <span className="eyebrow">SCHEDULED PLAYBACK</span>
            <h2>{t('定时播放')}</h2>
            <p>{t('按这台电脑的本地时间执行，可添加学校、景区播放计划。')}</p>
          </div>
          <CheckBox
            aria-label={t('启用定时播放')}
            checked={plans.enabled}
            disabled={locked}
            onChange={(enabled) => schedule.change({ ...plans, enabled })}
          >
            {t('启用计划')}
          </CheckBox>
        </header>
        <ServiceLine />
        <ClockTrouble />
        {error && (
          <p className="told error" role="alert">
            {t(error)}
          </p>
        )}
      </section>
      <ConflictPreview
        preview={preview}
        rules={plans.rules}
        loaded={loaded}
        onCheck={() => setCheckedAt(env.wallClock())}
      />
      <section>
        <p className="note">{t('优先级数字越大越先播放；同级保留先开始的计划。')}</p>
        {plans.rules.map((rule) => (
          <PlanCard
            key={rule.id}
            rule={rule}
            projects={projects}
            checkedAt={checkedAt}
            meets={meetings.get(rule.id)}
            locked={locked}
          />
        ))}
        <Button
          className="schedule-add"
          disabled={locked || plans.rules.length >= MAX_SCHEDULE_RULES}
          onClick={add}
        >
          {t('＋ 添加播放计划')}
        </Button>
        <p className="note">{t('“到点已有手动播放”只处理手动播放；计划之间始终按优先级决定是否替换。')}</p>
        <p className="note">
          {t(
            '播放器需要保持运行。启用有效计划后会阻止电脑自动睡眠；关机、合盖或手动睡眠期间不会执行，恢复后不补播错过的计划。单曲计划保留曲目循环设置；分类计划按启动快照播放。停止、手动播放或时间码跟随会取消当前分类计划；时间码跟随或音频处理期间跳过执行。',
          )}
        </p>
      </section>
      <History />
    </div>
  )
}
