import { setTimeout as delay } from 'node:timers/promises'

/** Whether the work is over, well or not, before the time is. */
export async function settledWithin(work: Promise<unknown>, ms: number): Promise<boolean> {
  const waiting = new AbortController()
  const over = () => true
  const settled = await Promise.race([
    work.then(over, over),
    delay(ms, false, { signal: waiting.signal }).catch(() => false),
  ])
  waiting.abort()
  return settled
}
