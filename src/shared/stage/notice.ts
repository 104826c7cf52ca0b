import { isRecord } from '../values'

export const NOTICE_MINUTE_MS = 60_000
export const NOTICE_LONG_MS = 300_000
const MAX_TEXT = 1000
const MAX_SENDER = 32
const MAX_ID = 96

/** How long a notice stays; null: until somebody clears it. */
export type NoticeDuration = typeof NOTICE_MINUTE_MS | typeof NOTICE_LONG_MS | null

/** One short text for everybody who watches a stage display. */
export interface MonitorNotice {
  readonly id: string
  readonly text: string
  /** Absent when nobody is named. */
  readonly senderName?: string
  /** Milliseconds since the epoch. */
  readonly sentAt: number
  readonly expiresAt: number | null
}

/** Control characters, and those that turn the direction of what stands around a name. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is taken out
const UNPRINTABLE = /[\u0000-\u001f\u007f-\u009f\u202a-\u202e\u2066-\u2069]/g

export function normalizeNoticeSender(value: unknown): string {
  return typeof value === 'string' ? value.replace(UNPRINTABLE, '').trim().slice(0, MAX_SENDER) : ''
}

/** What the displays show: who says it, and what. */
export const monitorNoticeText = ({ senderName, text }: MonitorNotice): string =>
  senderName ? `${senderName}：${text}` : text

/** The notice in its stored form, or null for anything that is none, or none any more. */
export function readMonitorNotice(value: unknown, now: number): MonitorNotice | null {
  if (!isRecord(value)) return null
  const { id, text, sentAt, expiresAt } = value
  if (typeof id !== 'string' || id === '' || id.length > MAX_ID) return null
  if (typeof text !== 'string' || text.trim() === '' || text.length > MAX_TEXT) return null
  if (!isMoment(sentAt)) return null
  if (expiresAt !== null) {
    if (!isMoment(expiresAt) || expiresAt <= Math.max(now, sentAt)) return null
    if (expiresAt > sentAt + NOTICE_LONG_MS) return null
  }
  const senderName = normalizeNoticeSender(value.senderName)
  return Object.freeze({ id, text, ...(senderName && { senderName }), sentAt, expiresAt })
}

const isMoment = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

/** A text as it may be sent; fails with words for whoever wrote it. */
export function noticeTextToSend(value: unknown): string {
  const text = String(value ?? '')
    .replace(/\r\n?/g, '\n')
    .trim()
  if (text === '' || text.length > MAX_TEXT) throw new Error('请输入 1 至 1000 字的通知内容')
  return text
}

export function isNoticeDuration(value: unknown): value is NoticeDuration {
  return value === null || value === NOTICE_MINUTE_MS || value === NOTICE_LONG_MS
}
