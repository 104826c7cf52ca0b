import { setPriority } from 'node:os'
import { ask } from './system-programs'

const PRIORITY = -11

/** The desktop's own service for programs that may not raise a thread by themselves. */
const REALTIME_KIT = [
  ...['--system', 'call', 'org.freedesktop.RealtimeKit1', '/org/freedesktop/RealtimeKit1'],
  ...['org.freedesktop.RealtimeKit1', 'MakeThreadHighPriorityWithPID', 'tti', '--'],
]

/** Puts a thread of a process before others, on Linux; rejects where the system doesn't let us. */
export async function raiseThread(id: number, thread: number): Promise<void> {
  try {
    setPriority(thread, PRIORITY)
  } catch {
    await ask('busctl', [...REALTIME_KIT, String(id), String(thread), String(PRIORITY)])
  }
}
