// Plain Node without packages, since the build asks too.
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'

/** The system counts in hundredths since its own start. */
const TICK_MS = 10
/** Wall clocks are corrected, and `ps` tells whole seconds. */
const TOLERANCE_MS = 5_000

/** How a running process was started, and when; null when there is none, or the system can't tell. */
export async function processFacts(id) {
  try {
    if (process.platform === 'win32') return null
    return await (process.platform === 'linux' ? fromProc(id) : fromPs(id))
  } catch {
    return null
  }
}

/**
 * Whether the process that was seen then still runs. Numbers are given again, so one that was started at another
 * time is another program's.
 */
export async function stillRuns(id, startedAt) {
  if (!isTaken(id)) return false
  if (process.platform === 'win32') return true
  const facts = await processFacts(id)
  return facts !== null && Math.abs(facts.startedAt - startedAt) < TOLERANCE_MS
}

function isTaken(id) {
  try {
    process.kill(id, 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

async function fromProc(id) {
  const read = (name) => readFile(`/proc/${name}`, 'utf8')
  const [line, status, system] = await Promise.all([read(`${id}/cmdline`), read(`${id}/stat`), read('stat')])
  // The name in front may hold blanks and brackets.
  const facts = status.slice(status.lastIndexOf(')') + 2).split(' ')
  // Its line is empty also while it becomes another program: only the state tells that it has ended.
  if (facts[0] === 'Z' || facts[0] === 'X') return null
  const ticks = Number(facts[19])
  const systemStart = Number(/^btime (\d+)/m.exec(system)[1]) * 1000
  return { line: line.replaceAll('\0', ' ').trim(), startedAt: systemStart + ticks * TICK_MS }
}

const PS_DATE = 24

async function fromPs(id) {
  const options = { env: { ...process.env, LC_ALL: 'C' } }
  const args = ['-ww', '-o', 'lstart=', '-o', 'command=', '-p', String(id)]
  const { stdout } = await promisify(execFile)('ps', args, options)
  const line = stdout.trim()
  if (line === '') return null
  return { line: line.slice(PS_DATE).trim(), startedAt: Date.parse(line.slice(0, PS_DATE)) }
}
