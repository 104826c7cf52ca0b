import { RATE_LIMITED } from '#shared/lyrics/online'
import { fill } from '#shared/text/fill'
import type { NetworkReply } from '../../online/requester'

const LONGEST_PAUSE = 360
const USUAL_PAUSE = 60

export const rateLimited = (seconds: number) => new Error(fill(RATE_LIMITED, [seconds]))

/** How long the service wants to be left alone, in seconds. */
export function pauseOf({ retryAfter = '' }: NetworkReply): number {
  const seconds = Number.parseInt(retryAfter, 10) || USUAL_PAUSE
  return Math.min(LONGEST_PAUSE, Math.max(1, seconds))
}

/** The JSON of an answer, or null where the session counts no more. */
export function readReply({ status, data }: NetworkReply): unknown {
  if (status === 503) throw new Error('歌词服务暂时不可用，请稍后再试')
  if (status === 401) return null
  if (status !== 200) throw new Error('在线歌词服务未完成请求')
  try {
    return JSON.parse(data.toString('utf8'))
  } catch (cause) {
    throw new Error('歌词应答格式异常', { cause })
  }
}
