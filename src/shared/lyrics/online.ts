/** What the lyrics service is asked: nothing else of a song leaves the computer. */
export interface OnlineLyricsQuery {
  readonly title: string
  /** Empty when it isn't known. */
  readonly artist: string
  /** Seconds, from 1 to 7200. */
  readonly duration?: number | undefined
}

/** Title and artist as a sound file names them. */
export interface SongTags {
  readonly title?: string | undefined
  readonly artist?: string | undefined
}

/** Why a search is refused while the service wants to be left alone. */
export const RATE_LIMITED = '歌词服务请求过多，请在 {0} 秒后重试'

const SHORTEST = 1
const LONGEST = 7200

/** The length of a song as the service takes it, or nothing where it would mislead. */
export const queryDuration = (seconds: unknown): { duration?: number } =>
  typeof seconds === 'number' && seconds >= SHORTEST && seconds <= LONGEST ? { duration: seconds } : {}
