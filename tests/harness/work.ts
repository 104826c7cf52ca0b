import { readdir, readFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'

const TICKS_PER_SECOND = 100

interface Process {
  readonly parent: number
  readonly ticks: number
}

async function readProcess(id: string): Promise<readonly [number, Process] | null> {
  const text = await readFile(`/proc/${id}/stat`, 'utf8').catch(() => '')
  // The name before the last bracket may hold anything.
  const fields = text.slice(text.lastIndexOf(')') + 2).split(' ')
  if (fields.length < 13) return null
  return [Number(id), { parent: Number(fields[1]), ticks: Number(fields[11]) + Number(fields[12]) }]
}

async function ticksOf(root: number): Promise<number> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  const all = new Map((await Promise.all(ids.map(readProcess))).filter((one) => one !== null))
  const belongs = (id: number): boolean => id === root || (id > 1 && belongs(all.get(id)?.parent ?? 0))
  return [...all].reduce((sum, [id, { ticks }]) => (belongs(id) ? sum + ticks : sum), 0)
}

/** Milliseconds of processor time in each second that a process and all below it take. */
export async function workOf(root: number, seconds: number): Promise<number> {
  const [before, from] = [await ticksOf(root), performance.now()]
  await sleep(seconds * 1000)
  return ((await ticksOf(root)) - before) * (1000 / TICKS_PER_SECOND) * (1000 / (performance.now() - from))
}
