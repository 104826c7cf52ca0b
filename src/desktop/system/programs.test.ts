import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeHost } from '../host/fake'
import { temporaryFolder } from '../testing/folder'
import { commandOf, programPath, sideProgram } from './side-programs'
import { ask } from './system-programs'

test.each([
  [{}, '/build/ffmpeg/linux-x64/ffmpeg'],
  [{ platform: 'win32', arch: 'arm64' }, '/build/ffmpeg/win32-arm64/ffmpeg.exe'],
  [{ platform: 'darwin', packaged: true }, '/app/resources/ffmpeg/ffmpeg'],
] as const)('a program for %o lies at %s', (info, path) => {
  expect(programPath(createFakeHost(info).host.info, '/build', 'ffmpeg', 'ffmpeg')).toBe(path)
})

test('a side program is the one that is named, else the native one, else our own', async () => {
  const build = await temporaryFolder()
  const { host } = createFakeHost()
  const folders = { build, user: '', project: '' }
  const find = (environment: NodeJS.ProcessEnv = {}) =>
    sideProgram({ host, environment, folders }, 'ombrix-mtc')
  const own = join(build, 'desktop', 'ombrix-mtc.js')
  expect(find()).toBe(own)
  await mkdir(dirname(own))
  await writeFile(own, 'process.stdin.on("data", (text) => console.log(process.argv[2] + text))')
  expect(await ask(...commandOf(own, ['heard: ']), { input: 'cue' })).toBe('heard: cue')

  const native = join(build, 'native', 'linux-x64', 'ombrix-mtc')
  await mkdir(dirname(native), { recursive: true })
  await writeFile(native, '')
  expect(find()).toBe(native)
  expect(find({ OMBRIX_MTC: '/elsewhere/mtc' })).toBe('/elsewhere/mtc')
  expect(commandOf('/elsewhere/mtc', ['-l'])).toEqual(['/elsewhere/mtc', ['-l']])
})

test.each([
  [{ largestOutput: 3 }, 'console.log("1234")'],
  [{ limitMs: 50 }, 'setTimeout(() => {}, 20_000)'],
])('a system program that passes its limits %o has failed', async (limits, script) => {
  await expect(ask(process.execPath, ['-e', script], limits)).rejects.toThrow()
})
