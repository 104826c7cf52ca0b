import { readFile, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { processFacts } from '../../../system/process-facts.mjs'
import { temporaryFolder } from '../../../testing/folder'
import { Power } from './power'
import { ScreenWake } from './screen-wake'

afterEach(() => {
  vi.unstubAllEnvs()
})

test.runIf(process.platform === 'linux')(
  'the program that tells of sleep ends once nobody holds its input, so also after a killed player',
  async () => {
    const folder = await temporaryFolder()
    const file = join(folder, 'id')
    await writeFile(join(folder, 'gdbus'), `#!/bin/sh\necho $$ > "${file}"\nexec sleep 60\n`, { mode: 0o755 })
    vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
    const power = new Power(new ScreenWake(), () => {})
    power.watch()
    const id = () => readFile(file, 'utf8').then(Number, () => 0)
    await expect.poll(id).toBeGreaterThan(0)
    power.end()
    await expect.poll(async () => processFacts(await id())).toBe(null)
  },
)
