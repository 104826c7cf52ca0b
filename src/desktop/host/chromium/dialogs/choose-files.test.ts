import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../testing/folder'
import { choosePlace, placeChooser } from './choose-files'
import { filesChooser } from './linux-dialogs'

const options = {
  title: '导出 "记录"',
  defaultPath: "/home/ann's shows/演出 1.json",
  filters: [{ name: 'JSON', extensions: ['json'] }],
}
const only = (program: string) => (names: readonly string[]) =>
  names.includes(program) ? `/usr/bin/${program}` : null

test('Linux takes the dialog program that is installed', () => {
  expect(placeChooser('linux', 'save', options, only('zenity'))).toEqual({
    program: '/usr/bin/zenity',
    args: [
      '--file-selection',
      '--save',
      '--confirm-overwrite',
      '--title=导出 "记录"',
      "--filename=/home/ann's shows/演出 1.json",
      '--file-filter=JSON | *.json',
    ],
  })
  // A pattern for files would turn all folders grey; without the last slash it begins one folder higher.
  expect(
    placeChooser('linux', 'folder', { ...options, defaultPath: '/music' }, only('zenity'))?.args,
  ).toEqual(['--file-selection', '--directory', '--title=导出 "记录"', '--filename=/music/'])
  expect(placeChooser('linux', 'folder', { title: 'x' }, only('kdialog'))?.args).toEqual([
    '--title',
    'x',
    '--getexistingdirectory',
    '.',
  ])
  expect(placeChooser('linux', 'save', options, () => null)).toBe(null)
})

test('songs are chosen within a folder, whatever case their endings have', () => {
  const songs = { defaultPath: '/music', kind: 'files', several: true } as const
  const filters = [
    { name: '音频', extensions: ['mp3', 'wav'] },
    { name: '所有文件', extensions: ['*'] },
  ]
  expect(filesChooser('linux', { ...songs, filters }, only('zenity'))?.args).toEqual([
    '--file-selection',
    '--multiple',
    '--separator=\n',
    '--filename=/music/',
    '--file-filter=音频 | *.mp3 *.MP3 *.wav *.WAV',
    '--file-filter=所有文件 | *',
  ])
  expect(filesChooser('win32', songs, only('zenity'))).toBe(null)
})

test('names of files never become part of a script', () => {
  const mac = placeChooser('darwin', 'save', options, () => null)!
  expect(mac.args.slice(-3)).toEqual(['导出 "记录"', "/home/ann's shows", '演出 1.json'])
  expect(mac.args.slice(0, -3).join()).not.toContain('ann')

  const windows = placeChooser('win32', 'save', options, () => null)!
  expect(windows.args.at(-1)).toContain("'/home/ann''s shows/演出 1.json'")
  const typeset = placeChooser('win32', 'save', { title: 'x', defaultPath: 'Don’t ‘stop’' }, () => null)!
  expect(typeset.args.at(-1)).toContain("$p = 'Don’’t ‘‘stop’’'")
})

test('a name without a folder is only a name', () => {
  const named = { title: 'x', defaultPath: '-1 minute.ombrix' }
  const mac = placeChooser('darwin', 'save', named, () => null)!
  expect(mac.args.slice(-2)).toEqual(['', '-1 minute.ombrix'])
  expect(mac.args.join()).not.toContain('default location')
  expect(placeChooser('linux', 'save', named, only('kdialog'))?.args.at(-1)).toBe('./-1 minute.ombrix')
})

test.skipIf(process.platform === 'win32')(
  'what has only a name is saved among the user’s things, not in the program’s folder',
  async () => {
    const home = await temporaryFolder()
    vi.stubEnv('HOME', home)
    onTestFinished(() => void vi.unstubAllEnvs())
    const dialog = { program: 'sh', args: ['-c', 'pwd'] }
    expect(await choosePlace(dialog, new AbortController().signal)).toBe(home)
  },
)

test.runIf(process.platform === 'linux')(
  'a dialog that can’t read Chinese in the computer’s language is asked in another one',
  async () => {
    const program = join(await temporaryFolder(), 'yad')
    const answer = (code: number) =>
      writeFile(program, `#!/bin/sh\n[ "$LC_ALL" = C.UTF-8 ] || exit ${code}\necho /music`, { mode: 0o755 })
    const choose = () => choosePlace({ program, args: [] }, new AbortController().signal)
    await answer(255)
    expect(await choose()).toBe('/music')
    await answer(252)
    expect(await choose()).toBe(null)
  },
)
