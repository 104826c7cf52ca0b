import type { ScheduleRule } from './records'

/** A start that has come due: the desktop half rings, and the page decides. */
export interface ScheduleTrigger {
  readonly id: string
  readonly at: number
  /** Music that would begin after this moment stays silent. */
  readonly expiresAt: number
  readonly rule: ScheduleRule
}

/** What became of a trigger, in words for the history. */
export interface ScheduleAck {
  readonly status: 'played' | 'skipped' | 'failed'
  /** A source text. */
  readonly message: string
}

export interface ScheduleHistoryRow {
  /** That of its trigger. */
  readonly id: string
  /** That of the occurrence. */
  readonly key: string
  readonly ruleId: string
  readonly title: string
  readonly at: number
  /** "sent" waits for the page's answer. */
  readonly status: 'sent' | ScheduleAck['status']
  readonly message: string
}

/** What has been started. It lies on the disk before the page hears of a start, so that nothing is started twice. */
export interface ScheduleLedger {
  /** Keys of occurrences, the newest last. */
  readonly handled: readonly string[]
  /** The newest first. */
  readonly history: readonly ScheduleHistoryRow[]
  /** The latest start so far; 0 for none. */
  readonly claimedThrough: number
}

export interface ScheduleStatus extends Pick<ScheduleLedger, 'history' | 'claimedThrough'> {
  /** The last trouble with the clock or the ledger. */
  readonly recovery?: { readonly at: number; readonly message: string }
  /** The clock is behind the last start: nothing starts until the operator has confirmed it. */
  readonly clockResetRequired: boolean
  /** The page takes triggers. */
  readonly ready: boolean
  readonly enabled: boolean
}
