import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { buildFolder } from '../../tools/places.mjs'
import { openSoundServer } from '../harness/sound'

const SECONDS = 10
const TICKS_A_SECOND = 100

/** Processor time of a process and of those that it has started, in seconds. */
async function worked(pid: number): Promise<number> {
  const fields = (await readFile(`/proc/${pid}/stat`, 'latin1')).split(') ')[1]!.split(' ')
  const children = await readFile(`/proc/${pid}/task/${pid}/children`, 'latin1')
  const own = (Number(fields[11]) + Number(fields[12])) / TICKS_A_SECOND
  const others = await Promise.all(children.trim().split(' ').filter(Boolean).map(Number).map(worked))
  return others.reduce((sum, seconds) => sum + seconds, own)
}

test('a recording takes less than 6 % of one processor', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'recorder-'))
  const server = await openSoundServer()
  const program = join(buildFolder, 'desktop', 'ombrix-record.js')
  const recorder = spawn(process.execPath, [program, '--record', join(folder, 'take.wav'), 'main'], {
    env: { ...process.env, ...server.environment },
    stdio: ['pipe', 'ignore', 'inherit'],
  })
  try {
    await sleep(2_000)
    const before = await worked(recorder.pid!)
    await sleep(SECONDS * 1_000)
    const share = ((await worked(recorder.pid!)) - before) / SECONDS
    console.log(`A recording takes ${(100 * share).toFixed(1)} % of one processor`)
    expect(share).toBeLessThan(0.06)
  } finally {
    recorder.kill('SIGKILL')
    await server.end()
    await rm(folder, { recursive: true, force: true })
  }
})
