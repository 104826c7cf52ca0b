import { calendarYears } from '#shared/schedule/calendar'
import { nextSchedule } from '#shared/schedule/next'
import type { ScheduleRule } from '#shared/schedule/records'
import { createScheduleSnapshot, estimateSchedule } from '#shared/schedule/targets'
import type { Project } from '#shared/show/records'
import { durationClock } from '#shared/text/time'
import { t } from '../../text/i18n'
import { momentText } from '../moment'
import { useStandstill } from './service-line'
import type { Meetings } from './use-meetings'

const NAMED = 3

interface PlanOutlookProps {
  rule: ScheduleRule
  projects: readonly Project[]
  checkedAt: number
  meets: Meetings | undefined
}

/** What will come of the plan: how long it plays, whom it meets, and when it starts next. */
export function PlanOutlook({ rule, projects, checkedAt, meets = [] }: PlanOutlookProps) {
  const estimate = estimateSchedule(rule, projects)
  const { cycleSeconds, continuous, playableCount, excludedCount } = estimate
  const members = createScheduleSnapshot(rule, projects)?.trackIds.length ?? 0
  const isNational = ['workday', 'restday', 'holiday'].includes(rule.repeat)
  return (
    <div className="plan-outlook">
      {rule.mode !== 'single' && (
        <p>
          <strong>{t('当前可播放：{0} 首', [members])}</strong>
          <span className="note">
            {t(
              rule.mode === 'sequence'
                ? '启动时按分类当前顺序固定 READY 曲目，依次播放一遍后停止。'
                : '启动时按分类当前顺序固定 READY 曲目，最后一首后回到第一首，直到停止。',
            )}{' '}
            {t('分类计划忽略曲目的单曲循环；运行中新增、重排或恢复 READY 的曲目不会加入本轮。')}
          </span>
        </p>
      )}
      <p>
        <span>
          {t(continuous ? '预计一轮时长' : '预计总时长')}{' '}
          <strong className="figure">
            {cycleSeconds === null ? t('无法估算') : durationClock(Math.ceil(cycleSeconds))}
          </strong>
          {continuous && ` ${t('持续循环 · 无固定结束')}`}
        </span>
        <span className="note">{t('按当前 {0} 首可播放曲目的 IN/OUT 和速度估算', [playableCount])}</span>
      </p>
      {excludedCount > 0 && (
        <p className="warned">
          {excludedCount === 1
            ? t('已排除 1 首未就绪、无源或无效区间的素材')
            : t('已排除 {0} 首未就绪、无源或无效区间的素材', [excludedCount])}
        </p>
      )}
      {meets.length > 0 && (
        <p className="warned">
          {t('与计划时段预计重叠 {0} 组', [meets.length])}
          {meets.slice(0, NAMED).map((title) => ` · ${title ?? t('自身下一轮')}`)}
        </p>
      )}
      {isNational && !calendarYears.includes(new Date(checkedAt).getFullYear()) && (
        <p className="told error" role="status">
          {t('当前年份没有已核实的官方日历，仅手动指定的特别执行日期有效。')}
        </p>
      )}
      <NextStart rule={rule} checkedAt={checkedAt} canPlay={members > 0} />
    </div>
  )
}

function NextStart({
  rule,
  checkedAt,
  canPlay,
}: {
  rule: ScheduleRule
  checkedAt: number
  canPlay: boolean
}) {
  const standstill = useStandstill()
  if (!canPlay) return <p className="told error">{t('目标演出、分类或曲目不可用，届时将跳过')}</p>
  if (!rule.enabled) return <p className="soft">{t('此条计划未启用')}</p>
  if (standstill) return <p className="warned">{t(standstill)}</p>
  const next = nextSchedule(rule, checkedAt)
  return <p>{next === null ? t('没有未来执行时间') : t('下次：{0}', [momentText(next)])}</p>
}
