import { observable } from '#shared/observable'
import type { Stop } from '#shared/scope'
import {
  isNoticeDuration,
  type MonitorNotice,
  NOTICE_MINUTE_MS,
  type NoticeDuration,
  normalizeNoticeSender,
  noticeTextToSend,
  readMonitorNotice,
} from '#shared/stage/notice'
import type { PageEnv } from '../../env'

/** A timer can't wait longer. */
const LONGEST_TIMER_MS = 2 ** 31 - 1

const sameNotice = (a: MonitorNotice | null, b: MonitorNotice | null) =>
  JSON.stringify(a) === JSON.stringify(b)

/** The one notice that is shown around the stage. It lives as long as the page. */
export class MonitorNoticeStore {
  readonly #clock: Pick<PageEnv, 'wallClock' | 'timer'>
  readonly #value = observable<MonitorNotice | null>(null)
  #stopTimer: Stop = () => {}

  constructor(clock: Pick<PageEnv, 'wallClock' | 'timer'>) {
    this.#clock = clock
  }

  readonly subscribe = (changed: () => void): Stop => this.#value.subscribe(changed)

  /** An expired notice is none, also before its timer has come. */
  readonly get = (): MonitorNotice | null => {
    const notice = this.#value.get()
    const over = notice !== null && notice.expiresAt !== null && notice.expiresAt <= this.#clock.wallClock()
    return over ? null : notice
  }

  /** Fails with words for whoever wrote it; what is shown stays then. */
  readonly send = (
    text: string,
    duration: NoticeDuration = NOTICE_MINUTE_MS,
    sender?: string,
  ): MonitorNotice => {
    const written = noticeTextToSend(text)
    if (!isNoticeDuration(duration)) throw new Error('无效的通知显示时长')
    const sentAt = this.#clock.wallClock()
    const senderName = normalizeNoticeSender(sender)
    const notice: MonitorNotice = {
      id: crypto.randomUUID(),
      text: written,
      ...(senderName && { senderName }),
      sentAt,
      expiresAt: duration === null ? null : sentAt + duration,
    }
    this.apply(notice)
    return notice
  }

  /** Takes a notice from elsewhere. What is no valid one clears what is shown, rather than leaving it stale. */
  readonly apply = (input: unknown): void => {
    const next = readMonitorNotice(input, this.#clock.wallClock())
    if (sameNotice(next, this.#value.get())) return
    this.#stopTimer()
    this.#value.set(next)
    this.#scheduleExpiry()
  }

  readonly clear = (): void => this.apply(null)

  #scheduleExpiry(): void {
    const expiresAt = this.#value.get()?.expiresAt ?? null
    if (expiresAt === null) return
    const left = Math.max(1, expiresAt - this.#clock.wallClock())
    this.#stopTimer = this.#clock.timer(Math.min(LONGEST_TIMER_MS, left), () => {
      // The computer's clock may have been set back meanwhile.
      if (expiresAt <= this.#clock.wallClock()) this.clear()
      else this.#scheduleExpiry()
    })
  }
}
