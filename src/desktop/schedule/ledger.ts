import type { ScheduleAck, ScheduleHistoryRow, ScheduleLedger } from '#shared/schedule/service'
import { cutText } from '#shared/text/cut'
import { isRecord } from '#shared/values'

const MAX_HANDLED = 2048
const MAX_ROWS = 40
const MAX_MESSAGE = 250
const ANSWER_WITHIN_MS = 15_000

const failed = (row: ScheduleHistoryRow, message: string): ScheduleHistoryRow => ({
  ...row,
  status: 'failed',
  message,
})

const isRow = (row: unknown): row is ScheduleHistoryRow => isRecord(row) && typeof row.id === 'string'

/** The ledger of an earlier run, out of whatever the file holds. */
export function readLedger(stored: unknown): ScheduleLedger {
  const { handled, history, claimedThrough } = isRecord(stored) ? stored : {}
  const rows = Array.isArray(history) ? history.filter(isRow).slice(0, MAX_ROWS) : []
  return {
    handled: (Array.isArray(handled) ? handled : [])
      .filter((key) => typeof key === 'string')
      .slice(-MAX_HANDLED),
    history: rows.map((row) =>
      row.status === 'sent' ? failed(row, '上次退出前未收到执行确认，未重播') : row,
    ),
    claimedThrough: Number.isFinite(claimedThrough) ? (claimedThrough as number) : 0,
  }
}

/** With one more start. */
export const claimed = (
  { handled, history, claimedThrough }: ScheduleLedger,
  row: ScheduleHistoryRow,
): ScheduleLedger => ({
  handled: [...handled, row.key].slice(-MAX_HANDLED),
  history: [row, ...history].slice(0, MAX_ROWS),
  claimedThrough: Math.max(claimedThrough, row.at),
})

const STATUSES: readonly unknown[] = ['played', 'skipped', 'failed'] satisfies ScheduleAck['status'][]
const isStatus = (value: unknown): value is ScheduleAck['status'] => STATUSES.includes(value)

/** With what became of a start; null when nobody waits for that. */
export function withAnswer(ledger: ScheduleLedger, id: unknown, answer: unknown): ScheduleLedger | null {
  const { status, message } = isRecord(answer) ? answer : {}
  const answered = {
    status: isStatus(status) ? status : 'failed',
    message: cutText(String(message ?? ''), MAX_MESSAGE),
  } as const
  const waits = (row: ScheduleHistoryRow) => row.id === id && row.status === 'sent'
  if (!ledger.history.some(waits)) return null
  return { ...ledger, history: ledger.history.map((row) => (waits(row) ? { ...row, ...answered } : row)) }
}

/** Without starts that wait for an answer too long; null when there are none. */
export function ageUnanswered(ledger: ScheduleLedger, now: number): ScheduleLedger | null {
  const isOld = ({ status, at }: ScheduleHistoryRow) => status === 'sent' && now - at > ANSWER_WITHIN_MS
  if (!ledger.history.some(isOld)) return null
  const history = ledger.history.map((row) => (isOld(row) ? failed(row, '未收到执行确认，未重播') : row))
  return { ...ledger, history }
}
