import { Button } from '../../controls/button'
import { ListChoice } from '../../controls/list-choice'
import { MomentField } from '../../controls/moment-field'
import { t } from '../../text/i18n'
import { toggledDay } from '../edits'
import type { PlanProps } from './plan-card'

/** The place in the list is the number of the day. */
const DAYS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'] as const

const REPEATS = [
  { value: 'daily', label: '每天' },
  { value: 'weekly', label: '指定星期' },
  { value: 'once', label: '仅一次' },
  { value: 'workday', label: '中国大陆工作日（含调休）' },
  { value: 'restday', label: '中国大陆休息日（含节假日）' },
  { value: 'holiday', label: '仅法定节假日放假期间' },
] as const

const CONFLICTS = [
  { value: 'skip', label: '跳过本次' },
  { value: 'replace', label: '停止当前并播放' },
] as const

const PRIORITIES = Array.from({ length: 10 }, (_, at) => 10 - at)

const inWords = <Value,>(options: readonly { readonly value: Value; readonly label: string }[]) =>
  options.map(({ value, label }) => ({ value, label: t(label) }))

/** When the plan starts, and what it does about others. */
export function PlanTimes({ rule, locked, edit }: PlanProps) {
  return (
    <>
      <div className="plan-fields">
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the MomentField */}
        <label className="list-choice">
          <span>{t('计划播放时间')}</span>
          <MomentField
            type="time"
            step={1}
            aria-label={t('计划播放时间')}
            value={rule.time}
            disabled={locked}
            // Without seconds, a whole minute is meant.
            onChange={(time) => time && edit({ time: time.length === 5 ? `${time}:00` : time })}
          />
        </label>
        <ListChoice
          title="重复"
          name="计划重复方式"
          value={rule.repeat}
          options={inWords(REPEATS)}
          disabled={locked}
          onChoose={(repeat) => edit({ repeat })}
        />
        <ListChoice
          title="优先级"
          name="计划优先级"
          value={rule.priority}
          options={PRIORITIES.map((value) => ({ value, label: t('{0}级', [value]) }))}
          disabled={locked}
          onChoose={(priority) => edit({ priority })}
        />
        <ListChoice
          title="到点已有手动播放"
          name="定时播放冲突处理"
          value={rule.conflict}
          options={inWords(CONFLICTS)}
          disabled={locked}
          onChoose={(conflict) => edit({ conflict })}
        />
      </div>
      {rule.repeat === 'weekly' && (
        <div className="plan-days">
          {DAYS.map((day, at) => (
            <Button
              key={day}
              dense
              pressed={rule.weekdays.includes(at)}
              disabled={locked}
              onClick={() => edit({ weekdays: toggledDay(rule.weekdays, at) })}
            >
              {t(day)}
            </Button>
          ))}
        </div>
      )}
      {rule.repeat === 'once' && (
        // biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the MomentField
        <label className="list-choice">
          <span>{t('执行日期')}</span>
          <MomentField type="date" value={rule.date} disabled={locked} onChange={(date) => edit({ date })} />
        </label>
      )}
    </>
  )
}
