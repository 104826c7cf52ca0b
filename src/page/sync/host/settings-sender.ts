import type { Phrase } from '#shared/editing/quick-phrases'
import { type SettingsRequirements, usableRequirements } from '#shared/sync/capabilities'
import { SettingsReader } from '#shared/sync/config/capture'
import type { SyncConfig } from '#shared/sync/config/records'
import { SETTINGS_PART_CHARS, type SyncSettingsChunk } from '#shared/sync/frames'
import type { SyncStatus, SyncVersion } from '#shared/sync/records'
import type { SyncScope } from '#shared/sync/scope'
import { sameSettings, settingsChunks, settingsDocument } from '#shared/sync/settings'
import { pack } from '../packing'

const PARTS_AT_ONCE = 4
/** Whoever hasn't taken everything over by then gets it again. */
const PATIENCE_MS = 1000

/** The settings that a frame is about. */
export interface SentSettings {
  readonly scope: SyncScope
  readonly revision: number
}

interface Transaction extends SentSettings {
  readonly config: SyncConfig
  readonly extensions: string
  /** Followers need the settings of this revision to understand it; 0 when it says everything. */
  readonly base: number
  readonly parts: Promise<readonly SyncSettingsChunk[]>
  /** The next part. */
  cursor: number
  sentAt: number
  /** It is on its way for the first time. */
  isNew: boolean
}

/** `peers` are all followers: what one of them can't take over, none of them gets. */
interface Moment extends Pick<SyncStatus, 'peers'>, Pick<SyncVersion, 'followers' | 'settingsRevision'> {
  readonly scope: SyncScope
  /** Null until they are known. */
  readonly phrases: readonly Phrase[] | null
  readonly now: number
}

/** What fits into one moment goes as it is. */
async function partsOf(
  document: string,
  revision: number,
  { requiresUnpacking, ...marks }: SettingsRequirements,
): Promise<SyncSettingsChunk[]> {
  const isPacked = requiresUnpacking && document.length > PARTS_AT_ONCE * SETTINGS_PART_CHARS
  const text = isPacked ? await pack(document) : document
  const all = { ...marks, ...(isPacked && { requiresUnpacking }) }
  return settingsChunks(text, revision).map((part) => ({ ...part, ...all }))
}

/** Brings the settings of one version of a show to all followers that have it, while frames go on. */
export class SettingsSender {
  readonly #reader = new SettingsReader()
  #open: Transaction | null = null
  /** The newest that all followers have held at some time. */
  #held: SentSettings | null = null
  /** Followers that took settings at the last look. */
  #listeners = 0
  readonly #numbers: { last: number }

  /** Whoever sends settings of another show, or of one with other cards, sends them whole, and counts on. */
  constructor(before?: SettingsSender) {
    this.#numbers = before ? before.#numbers : { last: 0 }
  }

  /** Sends what is due; `publish` answers false for what has to be sent again. Answers what frames are about now. */
  async send(moment: Moment, publish: (part: SyncSettingsChunk) => Promise<boolean>): Promise<SentSettings> {
    const { followers, settingsRevision, now } = moment
    const open = this.#current(moment)
    const hasComer = followers > this.#listeners
    this.#listeners = followers
    if (settingsRevision >= open.revision) {
      this.#held = open
      return open
    }
    const parts = await open.parts
    const isSent = open.cursor === parts.length
    const isLate = isSent && now - open.sentAt >= PATIENCE_MS
    if (isLate || (hasComer && open.cursor > 0)) {
      open.cursor = 0
      open.isNew &&= !isSent
    }
    for (let count = 0; count < PARTS_AT_ONCE && open.cursor < parts.length; count++) {
      if (!(await publish(parts[open.cursor]!))) break
      open.cursor += 1
      open.sentAt = now
    }
    // Until the last part is on its way, followers go on with what they have.
    return open.isNew && open.cursor < parts.length && this.#held ? this.#held : open
  }

  #current({ scope, peers, settingsRevision, phrases }: Moment): Transaction {
    const marks = usableRequirements({ peers })
    const { requiresCueQuickPhrases, ...others } = marks
    const extensions = phrases ? marks : others
    const config = this.#reader.captureSyncConfig(
      scope,
      extensions,
      requiresCueQuickPhrases && phrases ? phrases : null,
    )
    const open = this.#open
    const wanted = { scope, config, extensions: JSON.stringify(extensions) }
    if (!open) return this.#begin(wanted, null)
    const isOther =
      open.extensions !== wanted.extensions || open.config.tracks.length !== config.tracks.length
    // Somebody has come who lacks what this one builds on.
    if (open.base > settingsRevision) return this.#begin(wanted, null)
    if (!isOther && sameSettings(open.config, config)) {
      this.#open = open.scope === scope ? open : Object.assign(open, { scope, config })
      return open
    }
    const isHeld = settingsRevision >= open.revision
    // Somebody drags a fader or types: followers that need their time for a large show would never come to an end.
    if (!isOther && !isHeld) return open
    return this.#begin(wanted, isHeld ? open : null)
  }

  #begin(
    { scope, config, extensions }: Pick<Transaction, 'scope' | 'config' | 'extensions'>,
    before: Transaction | null,
  ): Transaction {
    this.#numbers.last += 1
    const revision = this.#numbers.last
    const document = settingsDocument(config, before ?? undefined)
    this.#open = {
      scope,
      config,
      extensions,
      revision,
      base: before && !document.startsWith('{"base":0,') ? before.revision : 0,
      parts: partsOf(document, revision, JSON.parse(extensions)),
      cursor: 0,
      sentAt: 0,
      isNew: true,
    }
    return this.#open
  }
}
