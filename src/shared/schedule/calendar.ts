import type { CivilDate } from './dates'

/** One year as the State Council has fixed it, with days as "MM-DD". */
interface NationalCalendarYear {
  /** The notice that fixes it. */
  readonly source: string
  readonly published: CivilDate
  /** First and last day of each. */
  readonly holidays: readonly (readonly [string, string])[]
  /** Weekend days that are worked. */
  readonly workdays: readonly string[]
}

/** Checked against the notices. A year that isn't here is unknown: nobody can foretell it. */
export const calendars: Readonly<Record<number, NationalCalendarYear>> = {
  2026: {
    // 国办发明电〔2025〕7号
    source: 'https://www.gov.cn/zhengce/content/202511/content_7047090.htm',
    published: '2025-11-04',
    holidays: [
      ['01-01', '01-03'],
      ['02-15', '02-23'],
      ['04-04', '04-06'],
      ['05-01', '05-05'],
      ['06-19', '06-21'],
      ['09-25', '09-27'],
      ['10-01', '10-07'],
    ],
    workdays: ['01-04', '02-14', '02-28', '05-09', '09-20', '10-10'],
  },
  2027: {
    // 国办发明电〔2026〕10号
    source: 'https://www.gov.cn/zhengce/content/202611/content_7085101.htm',
    published: '2026-11-05',
    holidays: [
      ['01-01', '01-03'],
      ['02-05', '02-13'],
      ['04-03', '04-05'],
      ['05-01', '05-05'],
      ['06-09', '06-09'],
      ['09-15', '09-15'],
      ['10-01', '10-07'],
    ],
    workdays: ['01-31', '02-14', '05-08', '09-26', '10-09'],
  },
}

export const calendarYears: readonly number[] = Object.keys(calendars).map(Number)

export const calendarSources = Object.entries(calendars).map(([year, { source, published }]) => ({
  year: Number(year),
  source,
  published,
}))

export const yearOf = (date: CivilDate) => Number(date.slice(0, 4))

export function nationalDay(date: CivilDate, weekday: number): 'workday' | 'holiday' | 'weekend' | 'unknown' {
  const year = calendars[yearOf(date)]
  if (!year) return 'unknown'
  const day = date.slice(5)
  if (year.workdays.includes(day)) return 'workday'
  if (year.holidays.some(([first, last]) => first <= day && day <= last)) return 'holiday'
  return weekday === 0 || weekday === 6 ? 'weekend' : 'workday'
}
