import { isRecord } from '../values'
import type { SyncCard, SyncConfig } from './config/records'
import { MAX_SYNC_CARDS } from './content'
import { MAX_SETTINGS_CHARS, MAX_SETTINGS_PARTS, SETTINGS_PART_CHARS, type SyncSettingsChunk } from './frames'
import { isRevision } from './projects'

type Part = Pick<SyncSettingsChunk, 'revision' | 'part' | 'total' | 'data' | 'requiresUnpacking'>

/** Settings that have a number. */
export interface NumberedSettings {
  readonly revision: number
  readonly config: SyncConfig
}

const texts = new WeakMap<SyncCard, string>()

/** Written once for each card record. */
function textOf(card: SyncCard): string {
  let text = texts.get(card)
  if (text === undefined) {
    text = JSON.stringify(card)
    texts.set(card, text)
  }
  return text
}

const headOf = ({ tracks: _, ...head }: SyncConfig) => JSON.stringify(head)

const sameCard = (one: SyncCard, other: SyncCard) => one === other || textOf(one) === textOf(other)

export function sameSettings(one: SyncConfig, other: SyncConfig): boolean {
  if (one === other) return true
  const isSameLength = one.tracks.length === other.tracks.length
  return (
    isSameLength &&
    one.tracks.every((card, at) => sameCard(card, other.tracks[at]!)) &&
    headOf(one) === headOf(other)
  )
}

/** The settings as text, or only what has changed since the ones that all followers hold. */
export function settingsDocument(config: SyncConfig, previous?: NumberedSettings): string {
  const head = headOf(config)
  const cards = config.tracks.map(textOf)
  const length = cards.reduce((sum, text) => sum + text.length + 1, head.length + 40)
  if (length > MAX_SETTINGS_CHARS) throw new Error('演出文字内容过大，暂时无法同步；本机播放不受影响。')
  const full = () => `{"base":0,"config":${head.slice(0, -1)},"tracks":[${cards.join()}]}}`
  if (!previous || previous.config.tracks.length !== cards.length) return full()
  const changed = cards.flatMap((text, at) =>
    sameCard(config.tracks[at]!, previous.config.tracks[at]!) ? [] : [`[${at},${text}]`],
  )
  const delta = `{"base":${previous.revision},"tracks":[${changed.join()}],"header":${head}}`
  return delta.length < length ? delta : full()
}

/** Cuts a document into parts that travel as frames. */
export function settingsChunks(document: string, revision: number): Part[] {
  if (!isRevision(revision) || document.length > MAX_SETTINGS_CHARS) throw new Error('无效的同步设置版本')
  const total = Math.max(1, Math.ceil(document.length / SETTINGS_PART_CHARS))
  return Array.from({ length: total }, (_, part) => {
    const from = part * SETTINGS_PART_CHARS
    return { revision, part, total, data: document.slice(from, from + SETTINGS_PART_CHARS) }
  })
}

/** A document that has arrived with all its parts. */
export interface SettingsDocument {
  readonly revision: number
  readonly text: string
  readonly isPacked: boolean
}

interface Pending {
  readonly revision: number
  readonly total: number
  readonly parts: string[]
  size: number
}

function validPart(value: unknown): value is Part {
  if (!isRecord(value)) return false
  const { revision, part, total, data } = value
  return (
    isRevision(revision) &&
    isRevision(total) &&
    total <= MAX_SETTINGS_PARTS &&
    Number.isInteger(part) &&
    Number(part) >= 0 &&
    Number(part) < total &&
    typeof data === 'string' &&
    data.length <= SETTINGS_PART_CHARS
  )
}

/** Gathers the parts of the host's settings, and reads them once they are whole. */
export class SyncSettingsInbox {
  #committed: NumberedSettings | null = null
  #pending: Pending | null = null

  /** Of the settings that this computer has taken over; 0 before the first. */
  get revision(): number {
    return this.#committed?.revision ?? 0
  }

  commit(revision: number, config: SyncConfig): void {
    this.#committed = { revision, config }
  }

  receive(chunk: unknown): SettingsDocument | null {
    if (!validPart(chunk)) throw new Error('同步设置数据无效')
    const { revision, part, total, data, requiresUnpacking } = chunk
    if (revision <= this.revision) return null
    const before = this.#pending
    const isSame = before?.revision === revision && before.total === total
    if (isSame && before.parts[part] === data) return null
    if (part === 0) this.#pending = { revision, total, parts: [], size: 0 }
    const pending = this.#pending
    const isNext = pending?.revision === revision && pending.total === total && pending.parts.length === part
    if (!pending || !isNext) {
      this.#pending = null
      return null
    }
    pending.size += data.length
    if (pending.size > MAX_SETTINGS_CHARS) throw new Error('同步设置超出容量')
    pending.parts.push(data)
    if (pending.parts.length < total) return null
    this.#pending = null
    return { revision, text: pending.parts.join(''), isPacked: requiresUnpacking === true }
  }

  /** What an unpacked document says. */
  read(revision: number, text: string): NumberedSettings | null {
    if (revision <= this.revision) return null
    const document: unknown = JSON.parse(text)
    if (!isRecord(document)) throw new Error('同步设置格式无效')
    const { base, config, tracks, header } = document
    if (base === 0 && config) return { revision, config: config as SyncConfig }
    const committed = this.#committed
    // The host finds out that this computer lacks the base, and sends everything.
    if (!committed || base !== committed.revision) return null
    if (!Array.isArray(tracks) || tracks.length > MAX_SYNC_CARDS || !isRecord(header)) {
      throw new Error('同步设置更新无效')
    }
    const cards = [...committed.config.tracks]
    const seen = new Set<unknown>()
    for (const change of tracks as unknown[]) {
      const [at, card] = Array.isArray(change) && change.length === 2 ? change : []
      if (!Number.isInteger(at) || !cards[at] || seen.has(at)) throw new Error('同步曲目更新无效')
      seen.add(at)
      cards[at] = card
    }
    return { revision, config: { ...(header as Omit<SyncConfig, 'tracks'>), tracks: cards } }
  }
}
