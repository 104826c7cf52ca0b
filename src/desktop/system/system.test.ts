import { expect, test, vi } from 'vitest'
import { createFakeHost } from '../host/fake'
import { clipboardOperations } from './clipboard'
import { type FreeSpaceQuery, requireDiskSpace } from './disk-budget'
import { preventSleep } from './display-sleep'
import { publicHttpsLink } from './public-link'
import { systemVolume } from './system-volume'

test.each([
  ['HTTPS://Www.Example.COM:443/a?b#c', 'https://www.example.com/a?b#c'],
  ['https://example.com.', 'https://example.com./'],
  ['https://münchen.de/', 'https://xn--mnchen-3ya.de/'],
  ['http://example.com', null],
  ['https://user@example.com', null],
  ['https://example.com:8443', null],
  ['https://localhost', null],
  ['https://127.1', null],
  ['https://[::1]', null],
  ['https://printer.local', null],
  ['https://a.example', null],
  ['https://a_b.com', null],
  ['https://-a.com', null],
  ['https://a-.com', null],
  ['https://example.1com', null],
  [`https://example.com/${'a'.repeat(4096)}`, null],
  ['example.com', null],
  [{ href: 'https://example.com' }, null],
])('the link %s leaves as %s', (link, expected) => {
  expect(publicHttpsLink(link)).toBe(expected)
})

const mebibytes = (count: number): FreeSpaceQuery => {
  return async () => ({ bavail: BigInt(count) * 1024n, bsize: 1024n })
}
const failing = (code: string): FreeSpaceQuery => {
  return async () => Promise.reject(Object.assign(new Error(code), { code }))
}

test.each([
  [1024 * 1024, mebibytes(65), null],
  [1024 * 1024 + 1, mebibytes(65), 'ENOSPC'],
  [0, mebibytes(1), null],
  [1, mebibytes(1), 'ENOSPC'],
  [2 ** 50, failing('ENOSYS'), null],
  [1, failing('ENOENT'), 'ENOENT'],
  [1.5, mebibytes(100), undefined],
  [-1, mebibytes(100), undefined],
])('a write of %d bytes', async (bytes, freeSpace, code) => {
  const outcome = await requireDiskSpace('/', bytes, freeSpace).then(
    () => null,
    (error) => error.code,
  )
  expect(outcome).toBe(code)
})

test('the system volume is set in whole percents, and only on macOS', async () => {
  const run = vi.fn(async (line: string) => (line.startsWith('set') ? '' : 'missing value'))
  const mac = systemVolume('darwin', run)
  for (const value of [150, -3, 50.5]) await mac.set(value)
  expect(run.mock.calls.map(([line]) => line.split(' ').at(-1))).toEqual(['100', '0', '51'])
  await expect(mac.set('loud')).rejects.toThrow('无效的系统音量')
  expect(await mac.get()).toEqual({ supported: false, volume: null })
  run.mockRejectedValueOnce(new Error('timeout'))
  expect(await mac.set(3)).toEqual({ supported: false, volume: null })
  run.mockClear()
  expect(await systemVolume('linux', run).set('loud')).toEqual({ supported: false, volume: null })
  expect(run).not.toHaveBeenCalled()
})

test('copying is confirmed by reading back, and both directions have a limit', async () => {
  const fake = createFakeHost()
  const { copyText, readCue } = clipboardOperations(fake.host)
  expect(await copyText('x'.repeat(65_536))).toBe(true)
  expect(await readCue()).toHaveLength(20_000)
  await expect(copyText('x'.repeat(65_537))).rejects.toThrow('复制内容无效')
  fake.host.clipboard.writeText = async (text) => {
    fake.clipboard = text.replaceAll('\n', '\r\n')
  }
  expect(await copyText('as Windows\nkeeps it')).toBe(true)
  fake.host.clipboard.writeText = async () => {}
  await expect(copyText('other')).rejects.toThrow('复制失败，请重试')
})

test('one blocker keeps the screen on while the show is locked', () => {
  const fake = createFakeHost()
  const context = { host: fake.host, displayBlocker: null }
  expect(preventSleep(context, false)).toEqual({ active: false })
  expect([preventSleep(context, true), preventSleep(context, true)]).toEqual([
    { active: true },
    { active: true },
  ])
  expect(fake.blockers).toHaveLength(1)
  expect(preventSleep(context, false)).toEqual({ active: false })
  expect(fake.blockers[0]?.active).toBe(false)
})
