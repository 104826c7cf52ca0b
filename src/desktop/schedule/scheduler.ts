import { randomUUID } from 'node:crypto'
import { dueSchedule, isSameStart, MAX_WINDOW_MS, type ScheduleOccurrence } from '#shared/schedule/days'
import { normalizeSchedule } from '#shared/schedule/document'
import type { ScheduleSettings } from '#shared/schedule/records'
import type {
  ScheduleHistoryRow,
  ScheduleLedger,
  ScheduleStatus,
  ScheduleTrigger,
} from '#shared/schedule/service'
import type { SerialQueue } from '../storage/serial-queue'
import { ageUnanswered, claimed, readLedger, withAnswer } from './ledger'

const TICK_MS = 250
/** The page has this long to make a start heard. */
const START_WITHIN_MS = 2500
const CLOCK_TOLERANCE_MS = 5000

const RECOVERY = {
  behind: '系统时间早于上次执行记录，请确认电脑时间后重置定时播放时钟',
  resumed: '系统已恢复，错过的计划不补播',
  reset: '已重置定时时钟，已执行的计划记录已保留',
  backwards: '系统时间已回退，已执行计划不会重复播放',
  jumped: '系统已恢复或时间已跳变，错过的计划不补播',
  notWritten: '保存执行记录失败，已取消本次播放',
} as const

interface SchedulerOptions {
  /** Takes every change of the ledger, one behind the other. */
  changes: SerialQueue
  now(): number
  /** Settles when the ledger is safe on the disk. */
  persist(ledger: ScheduleLedger): Promise<void>
  /** Throws when the page can't be reached. */
  send(trigger: ScheduleTrigger): void
  onChange(status: ScheduleStatus): void
}

/** Finds the starts that have come due and rings for each of them: once for ever, and never late. */
export class ProScheduler {
  readonly #options: SchedulerOptions
  #settings: ScheduleSettings = normalizeSchedule(undefined)
  /** When rules have changed since the last look at the clock. */
  #changed = new Map<string, number>()
  /** As it lies on the disk. */
  #ledger: ScheduleLedger = readLedger(undefined)
  #ready = false
  /** Until when starts have been looked for. */
  #previous: number
  #ticking = false
  #clockResetRequired = false
  #recovery: ScheduleStatus['recovery']
  #timer: ReturnType<typeof setInterval> | undefined

  constructor(options: SchedulerOptions) {
    this.#options = options
    this.#previous = options.now()
  }

  /** Goes on with what an earlier run has left, whatever that is. */
  load(ledger: unknown): void {
    this.#ledger = readLedger(ledger)
    this.#checkClock()
  }

  status(): ScheduleStatus {
    const { history, claimedThrough } = this.#ledger
    return {
      ...(this.#recovery && { recovery: this.#recovery }),
      clockResetRequired: this.#clockResetRequired,
      claimedThrough,
      ready: this.#ready,
      enabled: this.#settings.enabled,
      history,
    }
  }

  /** Something would start if its time came. */
  get armed(): boolean {
    const { enabled, rules } = this.#settings
    return this.#ready && enabled && rules.some((rule) => rule.enabled)
  }

  /** A rule that is new, changed or switched on counts from now on; all others go on as if nothing had happened. */
  configure(value: unknown): ScheduleSettings {
    const { enabled, rules } = this.#settings
    this.#settings = normalizeSchedule(value)
    const standing = new Map(enabled ? rules.map((rule) => [rule.id, rule]) : [])
    for (const rule of this.#settings.rules) {
      const known = standing.get(rule.id)
      if (!known || !isSameStart(known, rule)) this.#changed.set(rule.id, this.#options.now())
    }
    this.#checkClock()
    this.#report()
    return this.#settings
  }

  setReady(ready: boolean): void {
    if (ready && !this.#ready) this.#previous = this.#options.now()
    this.#ready = ready
    this.#checkClock()
    this.#report()
  }

  /** What came due before this moment is over. */
  resetClock(message: string = RECOVERY.resumed): void {
    this.#previous = this.#options.now()
    this.#recover(message)
  }

  async confirmClockReset(): Promise<ScheduleStatus> {
    if (this.#clockResetRequired) {
      await this.#commit((ledger) => ({ ...ledger, claimedThrough: this.#options.now() }))
      this.#clockResetRequired = false
      this.resetClock(RECOVERY.reset)
    }
    return this.status()
  }

  /** True when the trigger was waiting for its answer. */
  async acknowledge(id: string, answer: unknown): Promise<boolean> {
    const changed = await this.#commit((ledger) => withAnswer(ledger, id, answer))
    if (changed) this.#report()
    return changed
  }

  async tick(): Promise<void> {
    if (this.#ticking) return
    this.#ticking = true
    try {
      await this.#look()
    } finally {
      this.#ticking = false
    }
  }

  start(): void {
    if (this.#timer) return
    this.#previous = this.#options.now()
    this.#timer = setInterval(() => void this.tick(), TICK_MS)
    this.#timer.unref()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
    this.#ready = false
  }

  async #look(): Promise<void> {
    const from = this.#previous
    const now = this.#options.now()
    this.#previous = now
    if (now < from) this.#recover(RECOVERY.backwards)
    else if (now - from > MAX_WINDOW_MS) this.#recover(RECOVERY.jumped)

    const changed = this.#changed
    this.#changed = new Map()

    // Tried again with the next look when it can't be written.
    const age = (ledger: ScheduleLedger) => ageUnanswered(ledger, now)
    if (age(this.#ledger) && (await this.#commit(age).catch(() => false))) this.#report()
    if (!this.#ready || this.#clockResetRequired) return

    const isHandled = (key: string) => this.#ledger.handled.includes(key)
    const found = dueSchedule(this.#settings, from, now, isHandled)
    const counts = ({ rule, at }: ScheduleOccurrence) => at > (changed.get(rule.id) ?? from)
    if (found.missed.some(counts)) this.#recover(RECOVERY.jumped)
    for (const start of found.due.filter(counts)) await this.#ring(start)
  }

  async #ring({ key, at, rule }: ScheduleOccurrence): Promise<void> {
    const row: ScheduleHistoryRow = {
      id: randomUUID(),
      key,
      ruleId: rule.id,
      title: rule.title,
      at,
      status: 'sent',
      message: '等待播放器确认',
    }
    try {
      await this.#commit((ledger) => claimed(ledger, row))
    } catch {
      return this.#recover(RECOVERY.notWritten)
    }
    const { enabled, rules } = this.#settings
    const holds =
      this.#ready && !this.#clockResetRequired && enabled && rules.some((now) => isSameStart(now, rule))
    const expiresAt = at + START_WITHIN_MS
    if (!holds || this.#options.now() > expiresAt) {
      return this.#answerItself(row.id, 'skipped', '计划已变更、关闭或过期')
    }
    try {
      this.#options.send({ id: row.id, at, expiresAt, rule })
    } catch {
      return this.#answerItself(row.id, 'failed', '播放器不可用')
    }
    this.#report()
  }

  /** A row whose answer can't be written stays "sent" and is aged later. */
  async #answerItself(id: string, status: 'skipped' | 'failed', message: string): Promise<void> {
    await this.acknowledge(id, { status, message }).catch(() => false)
  }

  /** What this class takes for started always lies on the disk already. */
  #commit(change: (ledger: ScheduleLedger) => ScheduleLedger | null): Promise<boolean> {
    return this.#options.changes.run(async () => {
      const next = change(this.#ledger)
      if (!next) return false
      await this.#options.persist(next)
      this.#ledger = next
      return true
    })
  }

  #checkClock(): void {
    const now = this.#options.now()
    if (this.#ledger.claimedThrough - now <= CLOCK_TOLERANCE_MS) return
    this.#clockResetRequired = true
    this.#recovery = { at: now, message: RECOVERY.behind }
  }

  #recover(message: string): void {
    this.#recovery = { at: this.#options.now(), message }
    this.#checkClock()
    this.#report()
  }

  #report(): void {
    this.#options.onChange(this.status())
  }
}
