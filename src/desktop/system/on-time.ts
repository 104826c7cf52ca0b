import { constants, setPriority } from 'node:os'
import { raiseThread } from './raise-thread'

/**
 * A quarter frame of timecode lasts 8 ms, and Windows keeps some sound for hardly longer: on a busy computer a program
 * that deals with either has to be woken before others.
 */
export async function askToBeOnTime(): Promise<void> {
  try {
    if (process.platform !== 'win32') return await raiseThread(process.pid, process.pid)
    setPriority(constants.priority.PRIORITY_HIGH)
    // Windows wakes a program 64 times a second, unless it asks for more.
    const { default: koffi } = await import('koffi')
    koffi.load('winmm.dll').func('uint32_t __stdcall timeBeginPeriod(uint32_t)')(1)
  } catch {
    // It is less even then.
  }
}
