import { expect, test } from 'vitest'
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
