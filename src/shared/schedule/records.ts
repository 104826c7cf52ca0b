/** Days from `start` to `end`, both as "2026-01-31" and both included. */
export interface ScheduleDateRange {
  readonly start: string
  readonly end: string
}

/** Starts a card, or a run through a category, at a time of day. */
export interface ScheduleRule {
  readonly id: string
  readonly title: string
  readonly enabled: boolean
  /** "HH:MM:SS" */
  readonly time: string
  readonly repeat: 'daily' | 'weekly' | 'once' | 'workday' | 'restday' | 'holiday'
  /** 0 is Sunday. */
  readonly weekdays: readonly number[]
  /** The one day of a "once" rule, else empty. */
  readonly date: string
  readonly includeDates?: readonly ScheduleDateRange[] | undefined
  readonly excludeDates?: readonly ScheduleDateRange[] | undefined
  readonly validFrom?: string | undefined
  readonly validUntil?: string | undefined
  readonly projectId: string
  /** Only of mode "single", else empty. */
  readonly trackId: string
  readonly mode: 'single' | 'sequence' | 'loop'
  /** 1 to 10. */
  readonly priority: number
  readonly categoryId: string
  /** What becomes of music that nobody planned and that sounds at that time. */
  readonly conflict: 'replace' | 'skip'
}

export interface ScheduleSettings {
  readonly enabled: boolean
  readonly rules: readonly ScheduleRule[]
}

export const MAX_SCHEDULE_RULES = 128
/** Closures of one rule, and open days likewise. */
export const MAX_SCHEDULE_RANGES = 128
