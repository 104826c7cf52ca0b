import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import type { ServiceReply, ServiceRequest, ServiceRoutes } from './online-service'

const PATH = '/api/ombrix/v1/'
const KEY_ID = 'made-for-this-run'

export interface NewsOptions {
  /** A signed message, or null for nothing to show. */
  message?: object | null
  help?: object
  developers?: object
  pictures?: readonly Buffer[]
}

/** The path of a picture, as an announcement names it. */
export const picturePath = (bytes: Buffer, type = 'png') =>
  `${PATH}images/${createHash('sha256').update(bytes).digest('hex')}.${type}`

/** Announcement, pictures, activity, help and names, signed with a key that exists for this run only. */
export class OnlineNewsRoutes {
  readonly #key = generateKeyPairSync('ed25519')
  /** Every report that was recorded. */
  readonly activity: Record<string, unknown>[] = []
  message: object | null
  help: object | null
  developers: object | null
  readonly routes: ServiceRoutes

  constructor({ message = null, help, developers, pictures = [] }: NewsOptions = {}) {
    this.message = message
    this.help = help ?? null
    this.developers = developers ?? null
    this.routes = {
      [`GET ${PATH}announcement`]: (request) => this.#publish(request, { schema: 1, message: this.message }),
      [`GET ${PATH}help-content`]: (request) =>
        this.help
          ? this.#publish(request, { type: 'ombrixlive.help-content', schema: 1, ...this.help })
          : { status: 404 },
      [`GET ${PATH}developer-info`]: (request) =>
        this.developers
          ? this.#publish(request, { type: 'ombrixlive.developer-info', schema: 1, ...this.developers })
          : { status: 404 },
      [`POST ${PATH}activity`]: ({ body }) => {
        const report = body as Record<string, unknown>
        this.activity.push(report)
        return { body: { schema: 1, recorded: true, installationId: report.installationId } }
      },
      ...Object.fromEntries(pictures.map((body) => [`GET ${picturePath(body)}`, () => ({ body })])),
    }
  }

  /** For the file that OMBRIX_SERVICE_KEYS names. */
  get keys(): Record<string, string> {
    return { [KEY_ID]: this.#key.publicKey.export({ type: 'spki', format: 'pem' }) as string }
  }

  sign(payload: unknown) {
    const bytes = Buffer.from(JSON.stringify(payload))
    const signature = sign(null, bytes, this.#key.privateKey).toString('base64')
    return { keyId: KEY_ID, payload: bytes.toString('base64'), signature }
  }

  #publish({ headers }: ServiceRequest, payload: unknown): ServiceReply {
    const body = this.sign(payload)
    const etag = `"${createHash('sha256').update(body.payload).digest('hex').slice(0, 16)}"`
    if (headers['if-none-match'] === etag) return { status: 304 }
    return { headers: { ETag: etag }, body }
  }
}
