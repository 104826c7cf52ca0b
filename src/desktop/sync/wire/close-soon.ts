import type { WebSocket } from 'ws'
import type { SyncClock } from '../clock'

const GOODBYE_MS = 1000

/** Says goodbye, but waits for the answer only a moment: a connection that is being closed still takes a place. */
export function closeSoon(connection: WebSocket, clock: SyncClock, code?: number, reason?: string): void {
  connection.close(code, reason)
  connection.once(
    'close',
    clock.after(GOODBYE_MS, () => connection.terminate()),
  )
}
