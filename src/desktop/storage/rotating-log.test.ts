/*
 * Drives the log in a real folder through two rotations and a restart.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../testing/folder'
import { RotatingLog } from './rotating-log'

test('the log makes its folder with the first entry and keeps one older file', async () => {
  const folder = await temporaryFolder()
  const logs = join(folder, 'logs')
  const log = new RotatingLog(join(logs, 'desktop.log'), { maxBytes: 10 })
  expect(await readdir(folder)).toEqual([])
  // Bytes count, not characters: 7 + 3 fills the limit of 10 exactly, and the next 2 rotate.
  for (const entry of ['一二\n', 'abc', 'd\n', 'next\n']) log.append(entry)
  await log.flush()
  // A new instance starts from the 7 bytes on disk, so 5 more rotate again.
  const again = new RotatingLog(join(logs, 'desktop.log'), { maxBytes: 10 })
  again.append('more\n')
  await again.flush()
  expect(await readFile(join(logs, 'desktop.log'), 'utf8')).toBe('more\n')
  expect(await readFile(join(logs, 'desktop.log.1'), 'utf8')).toBe('d\nnext\n')
})
