import { allFinite } from '../values'

const MAX_ROUND_TRIP_MS = 60_000

/** A ping and its answer, each moment on the clock of whoever measured it. */
export interface PingTimes {
  serverSentAt: number
  clientReceivedAt: number
  clientSentAt: number
  serverReceivedAt: number
}

/** How far the relay's clock is ahead of this computer's; null when the times make no sense. */
export function estimateServerOffset({
  serverSentAt,
  clientReceivedAt,
  clientSentAt,
  serverReceivedAt,
}: PingTimes): { offset: number; roundTripMs: number } | null {
  if (!allFinite(serverSentAt, clientReceivedAt, clientSentAt, serverReceivedAt)) return null
  const roundTripMs = serverReceivedAt - serverSentAt - (clientSentAt - clientReceivedAt)
  if (clientSentAt < clientReceivedAt || serverReceivedAt < serverSentAt) return null
  if (roundTripMs < 0 || roundTripMs > MAX_ROUND_TRIP_MS) return null
  // Half the way each: the time on the road cancels out.
  const offset = (serverSentAt - clientReceivedAt + (serverReceivedAt - clientSentAt)) / 2
  return { offset, roundTripMs }
}
