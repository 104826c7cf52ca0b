import { randomUUID } from 'node:crypto'
import { beijingDay } from '#shared/online/china-day'
import type { OnlineDocumentFile } from './online-document'
import type { Requester } from './requester'

const ATTEMPTS = 2
const PAUSE_MS = 60_000
const MAX_REPLY = 2048

/** What a report says of the computer. */
export interface ActivityFacts {
  platform: string
  arch: string
  appVersion: string
  osMajor: string
}

interface ActivityOptions {
  /** Of the service. */
  address: string
  request: Requester
  online: () => boolean
  clock: () => number
  document: OnlineDocumentFile
  facts: ActivityFacts
}

/** Tells the service once a day that this installation runs: no name, no path, no show. */
export class Activity {
  readonly #options: ActivityOptions
  readonly #launchId = randomUUID()
  #launchReported = false
  #today = { day: '', attempts: 0, last: Number.NEGATIVE_INFINITY, succeeded: false }
  #running: Promise<boolean> | null = null

  constructor(options: ActivityOptions) {
    this.#options = options
  }

  /** True when this call has led to a record. */
  reportActivity(): Promise<boolean> {
    this.#running ??= this.#send()
      .catch(() => false)
      .finally(() => {
        this.#running = null
      })
    return this.#running
  }

  async #send(): Promise<boolean> {
    const { address, request, online, clock, document, facts } = this.#options
    const known = await document.initialize()
    if (!online()) return false
    const now = clock()
    const day = beijingDay(now)
    if (day !== this.#today.day) {
      this.#today = { day, attempts: 0, last: Number.NEGATIVE_INFINITY, succeeded: false }
    }
    const today = this.#today
    if (today.succeeded || today.attempts >= ATTEMPTS || now - today.last < PAUSE_MS) return false
    today.attempts += 1
    today.last = now

    const { installationId } = known
    const { status, data } = await request({
      url: `${address}/api/ombrix/v1/activity`,
      method: 'POST',
      maxBytes: MAX_REPLY,
      body: {
        schema: 1,
        installationId,
        eventId: this.#launchId,
        event: this.#launchReported ? 'active' : 'launch',
        ...facts,
      },
    })
    if (status !== 200) return false
    const reply = JSON.parse(data.toString('utf8'))
    const recorded = reply?.schema === 1 && reply.recorded === true && reply.installationId === installationId
    if (!recorded) return false
    today.succeeded = true
    this.#launchReported = true
    if (!known.registered) {
      known.registered = true
      await document.save(known)
    }
    return true
  }
}
