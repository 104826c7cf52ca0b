import { calendarSources, calendarYears } from '#shared/schedule/calendar'
import { Icon } from '../../controls/icon'
import { MomentField } from '../../controls/moment-field'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { DateRanges } from './date-ranges'
import type { PlanProps } from './plan-card'

const LIMITS = [
  { field: 'validFrom', title: '生效开始', name: '计划生效开始' },
  { field: 'validUntil', title: '生效结束', name: '计划生效结束' },
] as const

/** Days on which the plan rests or runs whatever its repetition says. */
export function DateExceptions({ rule, locked, edit }: PlanProps) {
  const { online, ops } = usePlayer()
  const { validFrom, validUntil } = rule
  const open = (url: string) =>
    void online.openLink(url).catch(() => ops.notify('链接未能打开，请稍后重试', 'error'))
  return (
    <details className="plan-exceptions">
      <summary>
        {t('校历、闭园与例外日期')}
        <Icon name="down" />
      </summary>
      <p className="note">
        {t(
          '预置中国大陆官方节假日及调休：{0} 年。其他年份的国家日历计划暂停，需更新日历或手动指定执行日期。',
          [calendarYears.join('、')],
        )}
      </p>
      <p className="row">
        {calendarSources.map(({ year, source }) => (
          <button key={year} type="button" className="plan-link" onClick={() => open(source)}>
            {t('{0} 年官方通知', [year])} ↗
          </button>
        ))}
      </p>
      <p className="note">{t('特别执行日期优先于暂停日期；生效范围始终有效。单次计划只在原执行日生效。')}</p>
      <div className="plan-fields">
        {LIMITS.map(({ field, title, name }) => (
          // biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the MomentField
          <label key={field} className="list-choice">
            <span>{t(title)}</span>
            <MomentField
              type="date"
              aria-label={t(name)}
              value={rule[field] ?? ''}
              disabled={locked}
              onChange={(date) => edit({ [field]: date || undefined })}
            />
          </label>
        ))}
      </div>
      {validFrom && validUntil && validFrom > validUntil && (
        <p className="told error">{t('生效结束早于开始，此计划不会执行。')}</p>
      )}
      <DateRanges kind="excludeDates" rule={rule} locked={locked} edit={edit} />
      <DateRanges kind="includeDates" rule={rule} locked={locked} edit={edit} />
    </details>
  )
}
