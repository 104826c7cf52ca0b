import { isAbsolute } from 'node:path'
import { abortError, throwIfAborted } from '../../jobs/cancellation'
import { RequestKeys } from '../../jobs/request-keys'
import type { StoredMedia } from '../store/records'
import { type AudioCheckOptions, AudioCheckRequest } from './check-request'
import { type AudioCheckResult, type CheckTools, checkStoredAudio } from './full-check'
import { missingMedia } from './media-status'

/** Header reads of two checks may overlap; their decodes go one after the other anyway. */
const MAX_ACTIVE_CHECKS = 2

interface Check {
  media: StoredMedia
  key: string
  request: AudioCheckRequest
  result: Promise<AudioCheckResult>
  start: () => void
}

/** Decides of each stored file whether it plays as it is, and keeps the answer in its record. */
export class AudioAssetVerifier {
  readonly #tools: CheckTools
  readonly #checks = new Map<string, Check>()
  readonly #waiting: Check[] = []
  readonly #keys = new RequestKeys()
  #active = 0

  constructor(tools: CheckTools) {
    this.#tools = tools
  }

  async inspect(media: StoredMedia, options: AudioCheckOptions = {}): Promise<AudioCheckResult> {
    if (!isAbsolute(media.path)) throw missingMedia()
    throwIfAborted(options.signal)
    const key = this.#keys.of(media.path, options)
    let check = this.#checks.get(key)
    if (!check) {
      check = this.#queue(media, key, new AudioCheckRequest(media.id, options))
    } else if (!options.background) {
      check.request.background = false
    }
    if (options.onPhase) check.request.observe(options.onPhase)
    this.#startWaiting()
    return check.result
  }

  /** Makes waiting background checks of a file urgent, except those of an import. */
  promote(mediaId: string): number {
    let promoted = 0
    for (const { request } of this.#checks.values()) {
      if (request.mediaId !== mediaId || request.requestKey || !request.background) continue
      if (request.signal?.aborted) continue
      request.background = false
      promoted += 1
    }
    return promoted
  }

  #queue(media: StoredMedia, key: string, request: AudioCheckRequest): Check {
    let start = () => {}
    const result = new Promise<AudioCheckResult>((resolve, reject) => {
      const leave = () => {
        this.#waiting.splice(this.#waiting.indexOf(check), 1)
        this.#checks.delete(key)
        reject(abortError(request.signal))
      }
      request.signal?.addEventListener('abort', leave, { once: true })
      start = () => {
        request.signal?.removeEventListener('abort', leave)
        this.#active += 1
        const settled = () => {
          this.#checks.delete(key)
          this.#active -= 1
          this.#startWaiting()
        }
        const checking = Promise.resolve().then(() => checkStoredAudio(media, request, this.#tools))
        checking.finally(settled).then(resolve, reject)
      }
    })
    const check: Check = { media, key, request, result, start }
    this.#checks.set(key, check)
    this.#waiting.push(check)
    return check
  }

  #startWaiting(): void {
    while (this.#active < MAX_ACTIVE_CHECKS && this.#waiting.length > 0) {
      const urgent = this.#waiting.findIndex(({ request }) => !request.background)
      const [next] = this.#waiting.splice(Math.max(0, urgent), 1)
      next?.start()
    }
  }
}
