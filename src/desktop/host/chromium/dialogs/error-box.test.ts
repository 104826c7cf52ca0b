import { readdir, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { powerShellPath } from '../../../system/windows-folder'
import { temporaryFolder } from '../../../testing/folder'
import type { DialogWindows } from './dialog-window'
import { Dialogs } from './dialogs'
import { errorBox } from './error-box'

const only = (program: string) => (names: readonly string[]) =>
  names.includes(program) ? `/usr/bin/${program}` : null

test.each([
  ['linux', 'zenity'],
  ['linux', 'yad'],
  ['linux', 'kdialog'],
  ['darwin', ''],
])('on %s %s tells an error as it is, whatever stands in it', (platform, program) => {
  const { args } = errorBox(platform, 'No start', "Ann's <disk> is full", only(program))!
  expect(args.join()).toContain("Ann's <disk> is full")
  expect(args.includes('--no-markup')).toBe(/zenity|yad/.test(program))
})

test('on Windows an error can’t become part of the script', () => {
  expect(errorBox('win32', 'x', "It’s Ann's", () => null)?.args.at(-1)).toContain("($f, 'It’’s Ann''s', 'x',")
})

test.skipIf(process.platform === 'win32')(
  'Windows would end the box with the program, which waits',
  async () => {
    const folder = await temporaryFolder()
    const platform = Object.getOwnPropertyDescriptor(process, 'platform')!
    onTestFinished(() => {
      Object.defineProperty(process, 'platform', platform)
      vi.unstubAllEnvs()
      vi.restoreAllMocks()
    })
    const script = `#!/bin/sh\nsleep 0.2; touch '${folder}/closed'`
    // Here its path is one long name.
    await writeFile(join(folder, powerShellPath()), script, { mode: 0o755 })
    vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
    vi.spyOn(process.stderr, 'write').mockReturnValue(true)
    Object.defineProperty(process, 'platform', { ...platform, value: 'win32' })
    const show = () => Promise.reject(new Error('No browser'))
    await new Dialogs({ show } as unknown as DialogWindows, () => undefined).error('No start', 'Disk full')
    expect(await readdir(folder)).toContain('closed')
  },
)
