/** What the address says of this visit; the key stands behind "#", which no browser sends. */
const invitation = new URLSearchParams(location.hash.slice(1))

export const mode = invitation.has('receive') ? 'receive' : 'share'
export const key = invitation.get(mode) || ''
export const isInvited = /^[0-9a-f]{48}$/.test(key)

export const authorization = `Bearer ${key}`

const LOST = '连接中断，请确认手机与演出电脑处于同一局域网并重试'

/** The computer hasn't answered, or nothing that can be read. */
export class LostConnection extends Error {
  constructor() {
    super(LOST)
  }
}

/** The computer's own words are Chinese. Any others come from the browser and help nobody. */
const userMessage = (message: unknown): string =>
  typeof message === 'string' && /[\u3400-\u9fff]/.test(message) ? message : LOST

/** What an answer says about its failure. */
export function failureOf(answer: string): string {
  try {
    return userMessage((JSON.parse(answer) as { error?: unknown }).error)
  } catch {
    return LOST
  }
}

/** Asks the computer; fails with words for the reader. */
export async function ask<Answer>(path: string): Promise<Answer> {
  const response = await fetch(path, { headers: { Authorization: authorization } }).catch(() => null)
  const answer = response ? await response.text().catch(() => '') : ''
  if (!response || !answer) throw new LostConnection()
  if (!response.ok) throw new Error(failureOf(answer))
  try {
    return JSON.parse(answer) as Answer
  } catch {
    throw new LostConnection()
  }
}
