import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { SOUND_PROCESS, SoundProcess } from './sound-process'

test.runIf(process.platform === 'linux')(
  'the browser looks for the sound service anew once that answers, and not before',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'sound-process-'))
    const socket = join(folder, 'native')
    const helper = spawn('sh', ['-c', 'read line', 'sh', `--user-data-dir=${folder}`, SOUND_PROCESS])
    const ended = once(helper, 'exit')
    const awaited = new SoundProcess(() => folder, { PULSE_SERVER: `unix:${socket}` }).awaitService()
    await sleep(700)
    expect(helper.signalCode).toBeNull()
    const service = createServer().listen(socket)
    await awaited
    expect(await ended).toEqual([null, 'SIGKILL'])
    service.close()
    await rm(folder, { recursive: true })
  },
)
