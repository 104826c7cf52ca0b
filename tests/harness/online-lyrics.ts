import { randomBytes } from 'node:crypto'
import type { ServiceReply, ServiceRequest, ServiceRoutes } from './online-service'

const PATH = 'POST /api/ombrix/v1/ipad-lyrics/'

export interface OnlineSong {
  title: string
  artist: string
  /** Seconds. */
  duration: number
  /** LRC; a few lines by default. */
  raw?: string
}

const someLines = ({ title }: OnlineSong) =>
  ['第一句', '第二句', title].map((line, at) => `[00:${10 + at * 5}.00]${line}`).join('\n')

/** The search for lyrics: a session, and every song whose title holds the words. */
export class OnlineLyricsRoutes {
  readonly #tokens = new Set<string>()

  constructor(readonly songs: readonly OnlineSong[]) {}

  readonly routes: ServiceRoutes = {
    [`${PATH}session`]: () => {
      const token = randomBytes(32).toString('base64url')
      this.#tokens.add(token)
      return { body: { token } }
    },
    [`${PATH}search`]: (request) => this.#search(request),
  }

  /** Every session ends, as after a while. */
  endSessions(): void {
    this.#tokens.clear()
  }

  #search({ headers, body }: ServiceRequest): ServiceReply {
    if (!this.#tokens.has((headers.authorization ?? '').replace('Bearer ', ''))) return { status: 401 }
    const { title, artist } = body as { title: string; artist: string }
    const songs = this.songs.filter((song) => song.title.includes(title) && song.artist.includes(artist))
    return { body: { songs: songs.map((song) => ({ raw: someLines(song), ...song, hasTimestamps: true })) } }
  }
}
