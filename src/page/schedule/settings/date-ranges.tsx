import { useRef } from 'react'
import { localDate } from '#shared/schedule/dates'
import { MAX_SCHEDULE_RANGES, type ScheduleDateRange } from '#shared/schedule/records'
import { Button } from '../../controls/button'
import { MomentField } from '../../controls/moment-field'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { movedRange } from '../edits'
import type { PlanProps } from './plan-card'

const TEXTS = {
  excludeDates: {
    title: '暂停日期（寒暑假、闭园）',
    start: '暂停开始日期',
    end: '暂停结束日期',
    add: '＋ 添加暂停区间',
  },
  includeDates: {
    title: '特别执行日期（补课、特别开放）',
    start: '特别执行开始日期',
    end: '特别执行结束日期',
    add: '＋ 添加特别执行区间',
  },
} as const

/** Closures, or open days. */
export function DateRanges({ kind, rule, locked, edit }: PlanProps & { kind: keyof typeof TEXTS }) {
  const { env } = usePlayer()
  const texts = TEXTS[kind]
  const ranges = rule[kind] ?? []
  const change = (next: readonly ScheduleDateRange[]) => edit({ [kind]: next })
  /** The range whose field was entered, as it was then: each digit that is typed makes a date, such as 0002-05-09. */
  const entered = useRef<ScheduleDateRange>(null)
  const field = (at: number, end: 'start' | 'end') => (
    <MomentField
      type="date"
      aria-label={t(texts[end])}
      value={ranges[at]![end]}
      disabled={locked}
      onFocus={() => {
        entered.current = ranges[at]!
      }}
      onChange={(date) =>
        date && change(ranges.with(at, movedRange(entered.current ?? ranges[at]!, end, date)))
      }
    />
  )
  function add(): void {
    const today = localDate(env.wallClock())
    change([...ranges, { start: today, end: today }])
  }
  return (
    <fieldset className="plan-ranges">
      <legend>{t(texts.title)}</legend>
      {ranges.map((range, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a range has no other name, and changes while it is typed
        <div key={at} className="row">
          {field(at, 'start')}
          <span>{t('至')}</span>
          {field(at, 'end')}
          <Button
            dense
            look="quiet"
            label={t('删除日期区间')}
            disabled={locked}
            onClick={() => change(ranges.filter((other) => other !== range))}
          >
            {t('删除')}
          </Button>
        </div>
      ))}
      <Button dense disabled={locked || ranges.length >= MAX_SCHEDULE_RANGES} onClick={add}>
        {t(texts.add)}
      </Button>
    </fieldset>
  )
}
