/*
 * Measures how long the phases of each request take and keeps the results in a JSON file across
 * runs. A phase enters the active map through a trace from `begin` or through `transition`, and
 * moves to the finished records when the next phase of the same kind and request starts or a
 * status ends it. Each change schedules a delayed write, which waits for the stored records to be
 * loaded and merged first. Phases still active in the stored file become the previous run's, shown
 * in the snapshot but not written again.
 */
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { isRequestId } from '#shared/identifiers'
import { isRecord } from '#shared/values'
import { errorCode } from '../../storage/files'
import type { Log, StateStorage } from '../../storage/state-storage'
import { t } from '../../text/localization'

/**
 * Beyond this the oldest records go first.
 */
const MAX_RECORDS = 2000
const WRITE_SPACING_MS = 1000

/** What a phase was about; names of files, never their paths. */
export interface PhaseFacts {
  fileName?: string
  size?: number
  format?: string
  [fact: string]: unknown
}

interface PhaseRecord extends PhaseFacts {
  requestId: string
  importRequestId?: string
  kind: string
  phase: string
  startedAt: number
  /** Both absent while the phase runs. */
  status?: string
  ms?: number
}

interface StoredRecords {
  records: PhaseRecord[]
  active: PhaseRecord[]
}

export interface PhaseNotice {
  requestId: string
  phase: string
  startedAt: number
}

/** Follows one request through its phases; without an identifier it does nothing. */
export interface Trace {
  readonly requestId: string
  readonly enabled: boolean
  phase: (name: string, facts?: PhaseFacts) => void
  finish: (error?: unknown) => void
}

export const noTrace: Trace = { requestId: '', enabled: false, phase: () => {}, finish: () => {} }

interface Phase {
  requestId: string
  importRequestId?: string
  kind: string
  phase: string
}

/**
 * Checks only that both lists are there, not what they hold.
 */
const isStored = (value: unknown): value is StoredRecords =>
  isRecord(value) && Array.isArray(value.records) && Array.isArray(value.active)

/** How long each step of each file took, kept for a report. Nothing here can fail the work itself. */
export class ImportTimings {
  readonly #file: string
  readonly #version: string
  readonly #storage: StateStorage
  readonly #log: Log
  readonly #loaded: Promise<void>
  readonly #active = new Map<string, PhaseRecord>()
  #records: PhaseRecord[] = []
  #previousRun: PhaseRecord[] = []
  #timer: NodeJS.Timeout | undefined

  constructor(options: { file: string; version: string; storage: StateStorage; log: Log }) {
    this.#file = options.file
    this.#version = options.version
    this.#storage = options.storage
    this.#log = options.log
    // Loading starts at once but isn't awaited, so phases may be recorded before it ends; `#load`
    // merges them.
    this.#loaded = this.#load()
  }

  ready(): Promise<void> {
    return this.#loaded
  }

  begin(options: Phase & { notify?: (notice: PhaseNotice) => void }): Trace {
    // `notify` is split off so that it doesn't end up in the records.
    const { notify, ...first } = options
    if (!isRequestId(first.requestId)) return noTrace
    const phase = (name: string, facts?: PhaseFacts) => {
      const startedAt = Date.now()
      // Facts are spread last, so they win over the fields before them.
      this.#enter({ ...first, phase: name, startedAt, ...facts })
      notify?.({ requestId: first.requestId, phase: name, startedAt })
    }
    phase(first.phase)
    return {
      requestId: first.requestId,
      enabled: true,
      phase,
      // Called without an error it closes the running phase as `ok`; any other value makes it
      // `failed`, with the error's code if there is one.
      finish: (error) => {
        const code = errorCode(error)
        this.#leave(first, error === undefined ? 'ok' : 'failed', code ? { code } : {})
      },
    }
  }

  /** Records a phase that begins now or at `startedAt`, or with a `status` one that is over. */
  transition(change: Phase & { status?: unknown; startedAt?: unknown }): void {
    const { requestId, importRequestId, kind, phase } = change
    // Unusable input is dropped silently, as timing must not disturb the caller.
    if (!isRequestId(requestId) || typeof phase !== 'string' || phase.length > 100) return
    const startedAt = Number.isFinite(change.startedAt) ? Number(change.startedAt) : Date.now()
    const record: PhaseRecord = { requestId, kind, phase, startedAt }
    if (isRequestId(importRequestId)) record.importRequestId = importRequestId
    // Repeating the running phase doesn't restart it, so a later call with a `status` closes it
    // with its first start time. A phase that wasn't running is entered and closed in one go: with
    // a `startedAt` 400 ms ago it is recorded as 400 ms.
    if (this.#active.get(keyOf(record))?.phase !== phase) this.#enter(record)
    if (change.status !== undefined) this.#leave(record, change.status === 'ok' ? 'ok' : 'failed')
  }

  get empty(): boolean {
    return this.#records.length + this.#active.size + this.#previousRun.length === 0
  }

  snapshot() {
    const files = new Map<string, { fileName: string; ms: number }>()
    // Sums the time of each request from its first record with a file name on. Records of 40 ms
    // unnamed, 100 ms named and 50 ms unnamed give 150 ms.
    for (const { requestId, fileName, ms = 0 } of this.#records) {
      const file = files.get(requestId)
      if (file) file.ms += ms
      else if (fileName) files.set(requestId, { fileName, ms })
    }
    return {
      version: this.#version,
      files: [...files.values()],
      records: this.#records,
      active: [...this.#active.values()],
      ...(this.#previousRun.length > 0 ? { previousRun: this.#previousRun } : {}),
    }
  }

  async flush(): Promise<void> {
    // A direct call takes the place of the scheduled write, and clearing the field lets the next
    // change schedule another.
    clearTimeout(this.#timer)
    this.#timer = undefined
    const { version, records, active } = this.snapshot()
    try {
      await mkdir(dirname(this.#file), { recursive: true, mode: 0o700 })
      await this.#storage.writeAtomic(this.#file, JSON.stringify({ version, records, active }))
    } catch (error) {
      // The records stay in memory and go out with the next write.
      this.#log(t('音频导入耗时记录未能保存'), error)
    }
  }

  #enter(record: PhaseRecord): void {
    // Has to come before `set`: both use the same key, and the phase that was running would be
    // overwritten without a record.
    this.#leave(record, 'ok')
    this.#active.set(keyOf(record), record)
    this.#changed()
  }

  #leave(of: Pick<PhaseRecord, 'kind' | 'requestId'>, status: string, facts: PhaseFacts = {}): void {
    const record = this.#active.get(keyOf(of))
    if (!record) return
    this.#active.delete(keyOf(of))
    // The clock can be set back and a given start can lie ahead, so the duration is kept from
    // going below zero.
    this.#records.push({ ...record, ...facts, status, ms: Math.max(0, Date.now() - record.startedAt) })
    if (this.#records.length > MAX_RECORDS) this.#records.splice(0, this.#records.length - MAX_RECORDS)
    this.#changed()
  }

  #changed(): void {
    // The first change sets the time and later ones join it: changes at 0, 300 and 900 ms give one
    // write at about 1000 ms. Waiting for the load keeps the write from replacing stored records
    // that aren't merged yet. The timer doesn't keep the process alive.
    this.#timer ??= setTimeout(() => void this.#loaded.then(() => this.flush()), WRITE_SPACING_MS).unref()
  }

  async #load(): Promise<void> {
    // A file that can't be read counts as no history.
    const stored = await this.#storage.loadJson(this.#file, null, isStored).catch(() => null)
    if (!stored) return
    // Stored records are older and go in front, so the cut removes them first: 1990 stored and 20
    // new ones lose the 10 oldest.
    this.#records = [...stored.records, ...this.#records].slice(-MAX_RECORDS)
    this.#previousRun = stored.active
  }
}

/**
 * The phase is not part of the key, which is why a request has at most one running phase of each
 * kind.
 */
const keyOf = ({ kind, requestId }: Pick<PhaseRecord, 'kind' | 'requestId'>) => `${kind} ${requestId}`
